import { defineElementCue } from "../../animation/elementCue.ts";
import { ensureMover } from "../../animation/wrappers.ts";
import type { CueValue } from "../../parser/ast.ts";
import type { JourneyMode } from "./journey.ts";
import { moveTo, travel } from "./travel.ts";
import { isScattered, waypointsIn } from "./waypoints.ts";

/** `trans(to:[dot1, dot2], dur:3)` carries its element from where it was drawn to other elements, places or anywhere. */
defineElementCue("cueTrans", {
  manners: {
    label: { anchorMode: "center", color: "orange", sizeMode: "scale40", marksOsc: true },
    beginsAnew: true,
  },
  plan(args, uid) {
    const to = waypointsIn(args["to"]);
    if (to.length > 0)
      return { mode: modeOf(args["mode"]), to, args, shared: { to, isScattered: isScattered(to) } };
    console.warn("[trans]", "no to:[…] waypoints for", uid);
    return null;
  },
  // The waypoints are known at the start, but by then nothing in the drawing should change its place.
  pose: ({ element }) => void ensureMover(element),
  begin: (stage, { mode, to, args }) => travel(stage, mode, to, args),
  rest: ({ element }) => moveTo(element, { x: 0, y: 0 }),
});

function modeOf(written: CueValue | undefined): JourneyMode {
  const mode = String(written).trim().toLowerCase();
  return mode === "loop" || mode === "alternate" ? mode : "once";
}
