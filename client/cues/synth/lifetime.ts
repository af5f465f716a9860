import type { ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { numberIn } from "../../sound/voices/steps.ts";
import { isOn } from "./ranges.ts";

/** "region" for a voice that ends as the playhead leaves its element, "process" for one with its own end or no element. */
export function lifetimeOf(params: ParamsOf<"cueSynth">, hasElement: boolean): string {
  const written = params["lifetime"] || params["life"];
  if (written) return String(written).toLowerCase();
  const { dur, envPerStep, articulate } = params;
  const hasLength = (numberIn(dur) ?? 0) > 0 || isNode(dur, "pattern");
  return hasLength || isOn(envPerStep) || isOn(articulate) || !hasElement ? "process" : "region";
}
