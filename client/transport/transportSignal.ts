import { within01 } from "../../common/within01.ts";
import { publishSignal, restoreSignal } from "../control/publishSignal.ts";
import { watchFrame } from "../core/frame.ts";
import { referenceWidth } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { onRelocate } from "./jumps/relocate.ts";

/** The playhead was put back into its place: the next value says where, and is no movement. */
let isRestored = true;

/** The playhead is a source like any other, with no cue behind it: playing or not, each frame says where it is. */
watchFrame("signals", () => {
  const width = referenceWidth();
  if (!(width > 0)) return;
  const tell = isRestored ? restoreSignal : publishSignal;
  isRestored = false;
  tell("transport", "transport", {
    t: within01(transport.playheadX / width),
    elapsed: transport.elapsedTime / 1000,
    speed: transport.speedMultiplier || 1,
  });
});
onRelocate(({ cause }) => {
  if (cause === "restore" || cause === "room clock") isRestored = true;
});
