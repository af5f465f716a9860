import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { buildDocs } from "../../tools/buildDocs.mjs";
import { findFaults } from "./checkPages.js";
import { findGaps } from "./checkParameters.js";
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
  ["fade(mode:fadein)", /Do you mean “in”/],
])("the example %s is refused", (cue, reason) => {
  const page = { cue: "cueRotate", parameters: { dur: "" }, shares: undefined, shared: {} };
  expect(() => drawCue(cue, page)).toThrow(reason);
  expect(drawCue("rotate(dur:4) speed(1)", page)).toContain("<code>rotate(dur:4) speed(1)</code>");
});

test("a cue without a page or an example is told, and so is a parameter that only page or record knows", () => {
  const kinds = {
    cueWave: { words: ["wave"], parameters: { height: {}, uid: {}, old: { isQuiet: true } } },
    cueRain: { words: ["rain"], parameters: {} },
    cueSnow: { words: ["snow"], parameters: {} },
    cueOld: { words: ["old"], parameters: {}, isQuiet: true },
  };
  const text = "```cue\nwave(height:2)\n```";
  const page = { cue: "cueWave", text, parameters: { length: "" }, shared: { every: { uid: "" } } };
  expect(
    findGaps(
      [
        { url: "/cues/wave/", ...page },
        { url: "/cues/snow/", text },
      ],
      kinds,
    ),
  ).toEqual([
    expect.stringContaining("explains length"),
    expect.stringContaining("No page explains height of wave(…)"),
    expect.stringContaining("No page explains rain(…)"),
    expect.stringContaining("snow.md has no snow(…)"),
  ]);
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
