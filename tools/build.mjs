// Builds dist/: the server, and dist/public, the web root it serves.
import { createHash } from "node:crypto";
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { buildDocs } from "./buildDocs.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const publicDir = join(root, "dist/public");

/**
 * Project scripts import these at run time from "/client/NAME.js" and get the page's own instance,
 * since all entry points share their chunks.
 */
const SCRIPT_MODULES = JSON.parse(readFileSync(join(root, "client/scriptModules.json"), "utf8"));

const SOURCES = ["client", "common", "public", "server", "shell", "tools", "package-lock.json"];
const stamp = join(root, "dist/built-from");

/** Builds unless it stands already: a server that runs from the same folder keeps its files. */
export async function ensureBuilt() {
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === nameSources()) return;
  console.log("Building Velmora …");
  await build();
}

/** Changes with any source file. */
function nameSources() {
  const hash = createHash("sha256");
  for (const source of SOURCES) {
    const path = join(root, source);
    const files = statSync(path).isDirectory()
      ? readdirSync(path, { recursive: true, encoding: "utf8" })
      : [""];
    for (const file of files.sort()) {
      const { size, mtimeMs } = statSync(join(path, file));
      hash.update(`${source}/${file} ${size} ${mtimeMs}\n`);
    }
  }
  return hash.digest("hex");
}

export async function build() {
  const { build: bundle } = await import("esbuild");
  const sources = nameSources();
  rmSync(join(root, "dist"), { recursive: true, force: true });
  mkdirSync(publicDir, { recursive: true });
  const docs = join(root, "public/docs");
  cpSync(join(root, "public"), publicDir, { recursive: true, filter: (source) => source !== docs });
  for (const page of readdirSync(join(root, "client/pages"))) copyPage(page);
  copyIcons();

  const entryPoints = {
    app: "client/system/app.ts",
    host: "client/pages/host/hostConsole.ts",
    ...SCRIPT_MODULES,
  };
  const existing = Object.entries(entryPoints).filter(([, file]) => existsSync(join(root, file)));
  const [client] = await Promise.all([
    bundle({
      absWorkingDir: root,
      entryPoints: Object.fromEntries(existing),
      outdir: "dist/public/client",
      bundle: true,
      splitting: true,
      format: "esm",
      target: ["chrome109", "firefox115", "safari16.4"],
      chunkNames: "chunks/[name]-[hash]",
      sourcemap: true,
      minifySyntax: true,
      metafile: true,
      logLevel: "warning",
    }),
    bundle({
      absWorkingDir: root,
      entryPoints: ["client/pages/score/styles/page.css"],
      outdir: "dist/public/styles",
      bundle: true,
      minify: true,
      logLevel: "warning",
    }),
    bundle({
      absWorkingDir: root,
      entryPoints: {
        "server/main": "server/main.ts",
        "server/editThread": "server/projects/editThread.ts",
        "server/audioLengthThread": "server/routes/sounds/audioLengthThread.ts",
        "shell/main": "shell/main.ts",
      },
      outdir: "dist",
      bundle: true,
      splitting: true,
      format: "esm",
      platform: "node",
      target: "node20",
      packages: "external",
      sourcemap: true,
      logLevel: "warning",
    }),
    buildDocs("eleventy.config.js", "../../dist/public/docs/site"),
  ]);
  announceScripts(client.metafile);
  writeFileSync(stamp, sources);
}

/** Names every script of the score page in its head, so that a slow network brings them all at once. */
function announceScripts({ outputs }) {
  const found = new Set();
  const visit = (file) => {
    if (found.has(file)) return;
    found.add(file);
    for (const { path, kind } of outputs[file].imports) if (kind === "import-statement") visit(path);
  };
  visit("dist/public/client/app.js");
  const links = [...found].map(
    (file) => `<link rel="modulepreload" href="${file.replace("dist/public", "")}" />`,
  );
  const page = join(publicDir, "index.html");
  writeFileSync(page, readFileSync(page, "utf8").replace("</head>", `${links.join("\n")}\n</head>`));
}

/** `client/pages/score` is the page at "/", every other folder the page at "/NAME/". */
function copyPage(page) {
  const from = join(root, "client/pages", page);
  cpSync(from, page === "score" ? publicDir : join(publicDir, page), {
    recursive: true,
    filter: (source) => !/\.(ts|md)$/.test(source),
  });
}

/** Every icon that markup or code names as "assets/icons/NAME.svg#i", taken from the icon family. */
function copyIcons() {
  const names = new Set(["play", "pause"]);
  for (const file of readdirSync(join(root, "client"), { recursive: true, encoding: "utf8" })) {
    if (!/\.(ts|html|css|js)$/.test(file)) continue;
    const text = readFileSync(join(root, "client", file), "utf8");
    for (const [, name] of text.matchAll(/assets\/icons\/([a-z0-9-]+)\.svg/g)) names.add(name);
  }
  for (const name of names) {
    const target = join(publicDir, "assets/icons", `${name}.svg`);
    if (existsSync(target)) continue;
    const source = readFileSync(join(root, "node_modules/lucide-static/icons", `${name}.svg`), "utf8");
    const shapes = source
      .slice(source.indexOf(">", source.indexOf("<svg")) + 1, source.lastIndexOf("</svg>"))
      .trim();
    mkdirSync(dirname(target), { recursive: true });
    writeFileSync(
      target,
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><symbol id="i" viewBox="0 0 24 24">${shapes}</symbol></svg>\n`,
    );
  }
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) await build();
