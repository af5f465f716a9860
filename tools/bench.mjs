// `npm run bench [NAME ...]`: runs the files of bench/ and prints each measure as one line with its limit.
import { readdirSync } from "node:fs";
import { fileURLToPath, pathToFileURL } from "node:url";
import { ensureInstalled } from "./install.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const wanted = process.argv.slice(2);

await ensureInstalled();
const { build } = await import("./build.mjs");
await build();
const { build: bundle } = await import("esbuild");

const names = readdirSync(`${root}bench`)
  .filter((file) => /^[^.]+\.ts$/.test(file) && file !== "measure.ts")
  .map((file) => file.slice(0, -3))
  .filter((name) => wanted.length === 0 || wanted.includes(name));
await bundle({
  absWorkingDir: root,
  entryPoints: names.map((name) => `bench/${name}.ts`),
  outdir: "dist/bench",
  bundle: true,
  splitting: true,
  format: "esm",
  platform: "node",
  target: "node20",
  packages: "external",
  logLevel: "warning",
});

let broken = 0;
for (const name of names) {
  const { measures } = await import(pathToFileURL(`${root}dist/bench/${name}.js`).href);
  for (const measure of await measures()) {
    if (!measure.holds) broken += 1;
    console.log(`${measure.holds ? "✓" : "✗"} ${measure.what}: ${measure.seen} (limit: ${measure.limit})`);
  }
}
process.exit(broken > 0 ? 1 : 0);
