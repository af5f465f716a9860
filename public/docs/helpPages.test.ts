import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { buildDocs } from "../../tools/buildDocs.mjs";
import { findFaults } from "./checkPages.js";
import { drawCue } from "./drawCue.js";
import { mdLinks } from "./mdLinks.js";

test.each([
  ["foo.md", "foo/"],
  ["../tools/foo.md#anchor", "../tools/foo/#anchor"],
  ["guide/index.md", "guide/"],
  ["guide/index.md#top", "guide/#top"],
  ["index.md", "index/"],
  ["https://example.org/notes.md", "https://example.org/notes.md"],
  ["notes.MD", "notes.MD"],
  ["notes.md.txt", "notes.md.txt"],
])("a link to %s leads to %s", (written, built) => {
  const page = (address: string) => `<a href="${address}">one</a> <a class="x" href="${address}">two</a>`;
  expect(mdLinks(page(written), "site/a/index.html")).toBe(page(built));
  expect(mdLinks(page(written), "site/style.css")).toBe(page(written));
  expect(mdLinks(page(written), false)).toBe(page(written));
  expect(mdLinks(`<a href='${written}'>`, "site/a/index.html")).toBe(`<a href='${written}'>`);
});

test("a link that leads nowhere is found, and so is what comes from the internet", () => {
  const pages = new Map([
    [
      "/",
      `<a href="cues/#loud">a</a><a href="cues/#soft">b</a><a href="gone/">c</a><img alt="" src="img/a.png">`,
    ],
    ["/cues/", `<h2 id="loud"></h2><a href="/docs/">d</a><a href="/">e</a><a href="https://a.org/">f</a>`],
    ["/far/", `<link rel="stylesheet" href="https://a.org/font.css"><img src="../img/b.png">`],
  ]);
  expect(findFaults(pages, "/docs/", (path: string) => path === "/img/a.png")).toEqual([
    "/ leads to no such place: cues/#soft",
    "/ leads nowhere: gone/",
    "/cues/ leads out of the site: /",
    "/far/ fetches from elsewhere: https://a.org/font.css",
    "/far/ leads nowhere: ../img/b.png",
  ]);
});

test.each([
  ["rotate(dur:4", /expected/],
  ["rotate(dur:4) scael(1)", /expected a cue/],
  ["speed(1, uidd:a)", /Ignored/],
  ["rotate(spede:4)", /does not explain spede/],
])("the example %s is refused", (cue, reason) => {
  const page = { cue: "cueRotate", parameters: { dur: "" }, shares: undefined, shared: {} };
  expect(() => drawCue(cue, page)).toThrow(reason);
  expect(drawCue("rotate(dur:4) speed(1)", page)).toContain("<code>rotate(dur:4) speed(1)</code>");
});

test("the pages explain no parameter that its cue does not read any more", () => {
  const client = join(import.meta.dirname, "../../client");
  const codeIn = (folder: string) =>
    readdirSync(join(client, folder), { recursive: true, encoding: "utf8" })
      .filter((file) => file.endsWith(".ts") && !file.endsWith(".test.ts"))
      .map((file) => ({ file: join(folder, file), code: readFileSync(join(client, folder, file), "utf8") }));
  const cues = codeIn("cues");
  const machines = ["animation", "engine", "parser", "sound", "transport/pins"].flatMap(codeIn);

  const pages = join(import.meta.dirname, "src/cues");
  const unread = readdirSync(pages).flatMap((page) => {
    const [, kind, rows = ""] =
      /^cue: (\w+)\n(?:shares.*\n)?parameters:\n((?: {2}.*\n)+)/m.exec(
        readFileSync(join(pages, page), "utf8"),
      ) ?? [];
    const homes = cues.filter(({ code }) => code.includes(`"${kind}"`)).map(({ file }) => file);
    const folders = homes.map(dirname).filter((folder) => folder !== "cues");
    const own = cues.filter(
      ({ file }) => homes.includes(file) || folders.some((folder) => file.startsWith(`${folder}/`)),
    );
    const code = [...own, ...machines]
      .map((one) => one.code.replace(/^\s*(?:\/\*\*|\*|\/\/).*$/gm, ""))
      .join("\n");
    return Array.from(rows.matchAll(/^ {2}(\w+):/gm), ([, name]) => name!)
      .filter((name) => !new RegExp(`\\b${name}\\b`).test(code))
      .map((name) => `${page}: ${name}`);
  });
  expect(unread).toEqual([]);
});

test("the organisation's site holds the same pages and the version, without a link that leads nowhere", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velmora-site-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await buildDocs("eleventy.mirror.config.js", join(folder, "docs"));
  await buildDocs("eleventy.landing.config.js", folder);
  const version = readFileSync(join(import.meta.dirname, "../../VERSION"), "utf8").trim();
  expect(readFileSync(join(folder, "index.html"), "utf8")).toContain(`Velmora ${version}<`);
  expect(readFileSync(join(folder, "docs/index.html"), "utf8")).toContain('href="/docs/first-steps/"');
}, 120_000);
