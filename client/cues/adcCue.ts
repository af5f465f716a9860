import { runAfter } from "../core/runAfter.ts";
import type { Scope } from "../core/scope.ts";
import { defineCue } from "../engine/defineCue.ts";
import { shouldPlayOnThisClientDSL } from "../engine/roles.ts";
import type { CueOf } from "../parser/ast.ts";
import { readWord } from "../parser/cueParameter.ts";
import {
  explainSilence,
  isAudioAnalysisRunning,
  isOtherDeviceListening,
  startAudioAnalysis,
  stopAudioAnalysis,
} from "../sound/microphone.ts";
import { drawingScope } from "../state/project.ts";
import { showNotice } from "../ui/noticeBar.ts";

/** Another device that listens has been heard of by then. */
const PATIENCE_MS = 1000;

/** Drawings for which this device has been asked to listen. */
const asked = new WeakSet<Scope>();

/** `adc()` lets cues follow how loud the room is, until another drawing is opened. */
async function handleAdcCue(cue: CueOf<"cueAdc">): Promise<void> {
  if (!shouldPlayOnThisClientDSL(cue)) return;
  const drawing = drawingScope();
  if (drawing && !asked.has(drawing)) {
    asked.add(drawing);
    drawing.add(() => void stopAudioAnalysis());
  }
  try {
    await startAudioAnalysis();
  } catch (error) {
    console.warn("[adc] The microphone is not heard:", error);
    runAfter(PATIENCE_MS, () => {
      if (!drawing?.signal.aborted && !isOtherDeviceListening() && !isAudioAnalysisRunning())
        showNotice(`This score listens to the room. ${explainSilence(error)}`);
    });
  }
}

defineCue("cueAdc", {
  found({ cue }) {
    if (readWord(cue, "trig") === "auto") void handleAdcCue(cue);
    return undefined;
  },
  fire: (cue) => handleAdcCue(cue),
  /** Who joins later listens like the others, and who has refused is not asked again at each jump. */
  overtake({ ast }) {
    const drawing = drawingScope();
    if (ast.type === "cueAdc" && drawing && !asked.has(drawing)) void handleAdcCue(ast);
  },
  stop(uid) {
    if (uid === null || uid === "adc") void stopAudioAnalysis();
  },
});
