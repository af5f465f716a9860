/*
 * Turns an element on and on, or through given angles, depending on whether the cue has values.
 * The plan carries the mode and the arguments on to the pose and the run, and rotator.ts keeps the
 * angle between them.
 */
import { defineElementCue } from "../../animation/elementCue.ts";
import { createRotateTarget, register } from "../../control/velmoraTargets.ts";
import type { ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { angleOf, putUpright, turnTo } from "./rotator.ts";
import { spin } from "./spin.ts";
import { turnInSteps, waitingAngle } from "./turnInSteps.ts";

/** `rotate(dur:2)` turns its element about its own middle, `rotate([0, 90, 180])` from angle to angle. */
defineElementCue("cueRotate", {
  manners: {
    label: { anchorMode: "pathStart", color: "cyan", sizeMode: "rotate40" },
    valueAt: "center",
    isRaised: true,
  },
  plan: (args) => ({ ...readMode(args), args }),
  // What turns on and on goes on from where it is.
  pose: ({ element }, { args }) => turnTo(element, waitingAngle(args["values"]) ?? angleOf(element)),
  // Both kinds of list go to turnInSteps; only the mode `continuous` spins.
  begin(stage, { mode, args }) {
    const { uid } = stage.cfg;
    const run = mode === "continuous" ? spin(stage, args) : turnInSteps(stage, args);
    register(uid, createRotateTarget(stage.cfg));
    return run;
  },
  // This also forgets the angle, so that the next turn starts from 0 and looks for its pivot
  // again.
  rest: ({ element }) => putUpright(element),
});

function readMode({ values }: ParamsOf<"cueRotate">): { readonly mode: string; readonly listedAs: string } {
  if (values === undefined) return { mode: "continuous", listedAs: "rotate-fallback" };
  const mode = isNode(values, "pattern") ? "sequence-pattern" : "sequence";
  return { mode, listedAs: "rotate-sequence" };
}
