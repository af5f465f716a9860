import { runAfter } from "../core/runAfter.ts";
import { defineCue } from "../engine/defineCue.ts";
import { shouldPlayOnThisClientDSL } from "../engine/roles.ts";
import { whileItStands } from "../engine/whileItStands.ts";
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

/** How long, in ms, this device waits to hear whether another one listens already. */
const PATIENCE_MS = 1000;

/** Elements whose cues have asked this device to listen; null for a cue that nobody carries. */
const askedBy = new Set<Element | null>();

/** `adc()` lets cues follow how loud the room is, for as long as the score has such a cue. */
async function handleAdcCue(cue: CueOf<"cueAdc">, element: Element | null): Promise<void> {
  if (!shouldPlayOnThisClientDSL(cue)) return;
  const drawing = drawingScope();
  if (!askedBy.has(element)) drawing?.add(() => leave(element));
  askedBy.add(element);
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

function leave(element: Element | null): void {
  if (askedBy.delete(element) && askedBy.size === 0) void stopAudioAnalysis();
}

defineCue("cueAdc", {
  found(found) {
    const { cue, element } = found;
    whileItStands(found, (scope) => {
      scope.add(() => leave(element));
      if (readWord(cue, "trig") === "auto") void handleAdcCue(cue, element);
    });
    return undefined;
  },
  fire: (cue, { element }) => handleAdcCue(cue, element),
  /** The room is heard for as long as the score has its cue. */
  unwind: () => undefined,
  /** Who joins later listens like the others, and who has refused is not asked again at each jump. */
  overtake({ ast, element }) {
    if (askedBy.size === 0) void handleAdcCue(ast, element);
    else askedBy.add(element);
  },
  stop(uid) {
    if (uid === null || uid === "adc") void stopAudioAnalysis();
  },
});
