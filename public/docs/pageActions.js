/** What the keys and buttons of the score page do, from the very rows by which they do it. */
import { resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "esbuild";

/** The files that hold rows. All that rows act on needs a page, and is left out. */
const ROWS = /\/(desk\/actions\/\w+|keySections|keyTable|keyNames|editActs|inkKeys|consoleKeys)\.ts$/;

const NOTHING = `
  const nothing = new Proxy(() => {}, { get: () => nothing, apply: () => nothing });
  module.exports = Object.create(nothing);`;

const rowsAlone = {
  name: "rows alone",
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /\.ts$/ }, ({ path, resolveDir }) => {
      const file = resolve(resolveDir, path);
      return { path: file, namespace: ROWS.test(file) ? "file" : "nothing" };
    });
    onLoad({ filter: /./, namespace: "nothing" }, () => ({ contents: NOTHING }));
  },
};

const { outputFiles } = await build({
  stdin: {
    contents: `
      export { ALL_ACTIONS } from "./actions/actions.ts";
      export { keySections } from "./keys/keySections.ts";`,
    resolveDir: fileURLToPath(new URL("../../client/desk", import.meta.url)),
  },
  plugins: [rowsAlone],
  bundle: true,
  format: "esm",
  write: false,
});
const code = Buffer.from(outputFiles[0].contents).toString("base64");
const { ALL_ACTIONS, keySections } = await import(`data:text/javascript;base64,${code}`).catch(
  // Two rows may want one key. The stack would bury that under the whole code.
  ({ message }) => Promise.reject(new Error(message)),
);

const keys = new Map([...keySections().values()].flatMap((lines) => [...lines]));

/** A line of the page's list of shortcuts, as a row of a table. */
export function writeShortcut(text) {
  const key = keys.get(text);
  if (!key) throw new Error(`The score page's list of shortcuts has no line “${text}”.`);
  return `| ${key} | ${text} |`;
}

/** What the button with this id says. */
export function tellButton(id) {
  const { label, tooltip } = ALL_ACTIONS.find(({ button }) => button === id) ?? {};
  return typeof tooltip === "string" ? tooltip : label;
}
