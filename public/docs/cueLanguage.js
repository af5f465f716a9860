/** The very parser that scores are read with, so that these pages tell what it does. */
import { fileURLToPath } from "node:url";
import { build } from "esbuild";

const { outputFiles } = await build({
  stdin: {
    contents: `
      export { readTemplate } from "../score/macros/propagateTemplate.ts";
      export { getEasing } from "../control/easing.ts";
      export { slipsIn } from "../engine/slips/slipsIn.ts";
      export { cuesIn } from "./cueId.ts";
      export { CUE_KINDS } from "./kinds/cueKinds.ts";
      export { namesOf } from "./kinds/parameter.ts";
      export { splitParameters } from "./cueParameters.ts";
      export { parseCueToAST } from "./parseCue.ts";`,
    resolveDir: fileURLToPath(new URL("../../client/parser", import.meta.url)),
  },
  bundle: true,
  format: "esm",
  write: false,
});
const code = Buffer.from(outputFiles[0].contents).toString("base64");

export const {
  CUE_KINDS,
  cuesIn,
  getEasing,
  namesOf,
  parseCueToAST,
  readTemplate,
  slipsIn,
  splitParameters,
} = await import(`data:text/javascript;base64,${code}`);
