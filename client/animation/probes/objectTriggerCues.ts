import { noteRef } from "../../control/refs.ts";
import { ofItself } from "../../core/happening.ts";
import type { FoundCue, ScanAnswer } from "../../engine/defineCue.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { onAnyCueFound } from "../../engine/scanHooks.ts";
import type { CueAst } from "../../parser/ast.ts";
import { cueParameter, isSwitchedOn } from "../../parser/cueParameter.ts";
import type { CueType } from "../../parser/kinds/cueKinds.ts";
import { isObjectTrig } from "../../parser/trigModes.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { velmoraAnimRegistry } from "../registry.ts";
import "./probePass.ts";
import { type ProbeTarget, registerProbeTarget } from "./probeTargets.ts";

/**
 * `trig:mover`: the object of that uid fires the cue whenever it comes over it, and the playhead passes it by. A cue
 * with parts has each of them met on its own.
 */
export function awaitObject<Type extends CueType>(
  { element, expression, cue: found }: FoundCue<Type>,
  parts?: ProbeTarget["parts"],
): ScanAnswer {
  const cue: CueAst = found;
  const source = cueParameter(cue, "trig");
  if (!isObjectTrig(source)) return undefined;
  noteRef({
    kind: "trig",
    name: source,
    el: element,
    cueExpr: expression,
    resolve: () => velmoraAnimRegistry[source] ?? findElementByUid(source),
  });
  const fire = () => void ofItself(() => fireCue(cue, { element, force: true }));
  registerProbeTarget(source, element, fire, { once: isSwitchedOn(cue, "once"), parts, cue: expression });
  return "taken";
}

onAnyCueFound((found) => awaitObject(found));
