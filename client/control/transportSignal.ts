import { watchFrame } from "../core/frame.ts";
import { referenceWidth } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { publish } from "./publish.ts";

/** The playhead is a source like any other, with no cue behind it: playing or not, each frame says where it is. */
watchFrame("signals", () => {
  const width = referenceWidth();
  if (!(width > 0)) return;
  publish("transport", "transport", {
    t: Math.min(1, Math.max(0, transport.playheadX / width)),
    elapsed: transport.elapsedTime / 1000,
    speed: transport.speedMultiplier || 1,
  });
});
