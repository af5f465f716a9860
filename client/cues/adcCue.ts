import { defineCue } from "../engine/defineCue.ts";
import { shouldPlayOnThisClientDSL } from "../engine/roles.ts";
import type { CueOf } from "../parser/ast.ts";
import { readWord } from "../parser/cueParameter.ts";
import { startAudioAnalysis, stopAudioAnalysis } from "../sound/microphone.ts";
import { drawingScope } from "../state/project.ts";
import { showNotice } from "../ui/noticeBar.ts";

/** `adc()` lets cues follow what this device hears, until another drawing is opened. */
export async function handleAdcCue(cue: CueOf<"cueAdc">): Promise<void> {
  if (!shouldPlayOnThisClientDSL(cue)) return;
  drawingScope()?.add(() => void stopAudioAnalysis());
  try {
    await startAudioAnalysis();
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    console.warn("[adc] The microphone is not heard:", error);
    showNotice(`This score listens to the microphone, and this device does not let it: ${reason}`);
  }
}

defineCue("cueAdc", {
  found({ cue }) {
    if (readWord(cue, "trig") === "auto") void handleAdcCue(cue);
    return undefined;
  },
  fire: (cue) => handleAdcCue(cue),
  stop(uid) {
    if (uid === null || uid === "adc") void stopAudioAnalysis();
  },
});
