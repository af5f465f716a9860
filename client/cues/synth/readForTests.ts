import type { ParamsOf } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";

/** What stands between the brackets of a `synth(…)`. */
export function readSynth(text: string): ParamsOf<"cueSynth"> {
  const cue = parseCueToAST(`synth(${text})`);
  if (cue?.type !== "cueSynth") throw new Error(`No synth: ${text}`);
  return lastOfEach(cue.args);
}
