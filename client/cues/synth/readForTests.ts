import type { CueParams } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";

/** What stands between the brackets of a `synth(…)`. */
export function readSynth(text: string): CueParams {
  const cue = parseCueToAST(`synth(${text})`);
  if (cue?.type !== "cueSynth") throw new Error(`No synth: ${text}`);
  return Object.fromEntries(cue.args.map(({ type, value }) => [type, value]));
}
