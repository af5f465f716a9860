// Serves the tests that run in a browser from one built file: it is there far sooner than a thousand modules.
import { readdirSync, readFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "esbuild";

const root = fileURLToPath(new URL("..", import.meta.url));
const ADDRESS = "/built-tests.js";
/** A test that puts something in a module's place, or asks for a file beside it, needs every module by itself. */
const NEEDS_MODULES = /\bvi\.mock\(|\bimport\.meta\b/;

export function builtTests() {
  return {
    name: "built-tests",
    enforce: "pre",
    load(id) {
      const [file] = id.split("?");
      if (!file.endsWith(".browser.test.ts") || needsModules(file)) return undefined;
      return `
        import * as vitest from "vitest";
        globalThis.vitestOfPage = vitest;
        const { tests } = await import(/* @vite-ignore */ new URL("${ADDRESS}", location.origin).href);
        await tests[${JSON.stringify(nameOf(file))}]();`;
    },
    async configureServer(server) {
      const { code, map } = await bundleTests();
      // By this the places in a failure's trace are found.
      const module = await server.moduleGraph.ensureEntryFromUrl(ADDRESS);
      module.transformResult = { code: "", map };
      server.middlewares.use((request, response, next) => {
        if (!request.url.startsWith(ADDRESS)) return next();
        response.writeHead(200, { "content-type": "text/javascript", "cache-control": "max-age=3600" });
        response.end(code);
      });
    },
  };
}

const needsModules = (file) => NEEDS_MODULES.test(readFileSync(file, "utf8"));
const nameOf = (file) => relative(root, file).replaceAll(sep, "/");

async function bundleTests() {
  const files = readdirSync(join(root, "client"), { recursive: true, encoding: "utf8" })
    .filter((file) => file.endsWith(".browser.test.ts"))
    .map((file) => join(root, "client", file))
    .filter((file) => !needsModules(file))
    .map(nameOf);
  // Imported so, each module begins when the first test asks for it.
  const rows = files.map((file) => `${JSON.stringify(file)}: () => import("./${file}"),`);
  const { outputFiles } = await build({
    stdin: { contents: `export const tests = {\n${rows.join("\n")}\n};`, resolveDir: root },
    absWorkingDir: root,
    bundle: true,
    format: "esm",
    target: "es2023",
    plugins: [vitestOfPage],
    sourcemap: "external",
    outdir: root,
    write: false,
  });
  const [code, map] = outputFiles.sort((one, other) => one.path.length - other.path.length);
  const { sources, ...places } = JSON.parse(map.text);
  return { code: code.contents, map: { ...places, sources: sources.map((source) => join(root, source)) } };
}

const vitestOfPage = {
  name: "vitest-of-page",
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^vitest$/ }, () => ({ path: "vitest", namespace: "page" }));
    onLoad({ filter: /./, namespace: "page" }, () => ({
      contents: "module.exports = globalThis.vitestOfPage",
    }));
  },
};
