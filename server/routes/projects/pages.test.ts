/*
 * Tries the page routes without opening a port: requests are injected into a Fastify instance that
 * works on a temporary folder with one project, Tide. Most tests draw pages straight onto the
 * disk, then compare the answers with them. They cover the content, size and name of a new page,
 * the list of pages, and the marks by which a changed drawing is known. Folder and instance are
 * made anew for each test, so the pages of one never count in another.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { FastifyInstance } from "fastify";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { makeProjectPaths } from "../../projects/projectPaths.ts";
import { makeHttp } from "../requests/makeHttp.ts";
import { servePages } from "./pages.ts";

let root: string;
let http: FastifyInstance;

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  root = mkdtempSync(join(tmpdir(), "velmora-pages-"));
  mkdirSync(join(root, "Tide/pages"), { recursive: true });
  writeFileSync(join(root, "Tide/preferences.json"), '{"darkMode":true}');
  http = makeHttp();
  servePages(http, makeProjectPaths({ userDir: root, demosDir: join(root, "demos") }));
});

afterEach(async () => {
  await http.close();
  rmSync(root, { recursive: true });
  vi.restoreAllMocks();
});

const page = (name: string) => join(root, "Tide/pages", name);
const drawPage = (name: string, width: number, height: number) =>
  writeFileSync(page(name), `<svg viewBox="0 0 ${width} ${height}"/>`);

async function create(payload: object, project = "Tide") {
  // The answer's status is merged with its JSON, so a test can compare both in one go.
  const reply = await http.inject({ method: "POST", url: `/api/project/${project}/new-page`, payload });
  return { status: reply.statusCode, ...reply.json() };
}

test("the first page is a blank sheet that says what it is", async () => {
  expect(await create({})).toEqual({
    status: 200,
    ok: true,
    page: "page1",
    file: "pages/page1.svg",
    width: 1366,
    height: 1024,
  });
  const text = readFileSync(page("page1.svg"), "utf8");
  expect(text).toContain(`width="1366" height="1024" viewBox="0 0 1366 1024"`);
  // The label stands in the middle, at 1366 / 2 = 683 and 1024 / 2 = 512. The hint stands lower by
  // the label's font size: 512 + 114 = 626.
  expect(text).toMatch(/id="pg-page1-label" x="683" y="512" font-family="sans-serif" font-size="114"/);
  expect(text).toMatch(/id="pg-page1-hint" x="683" y="626" font-family="sans-serif" font-size="23"/);
});

test("pages, blocks and settings go with the name of their last save", async () => {
  mkdirSync(join(root, "Tide/blocks/menu"), { recursive: true });
  drawPage("home.svg", 10, 10);
  writeFileSync(join(root, "Tide/blocks/menu/a.svg"), "");
  const look = async () => (await http.inject("/api/project/Tide/drawings")).json();
  const before = await look();
  // Only this one file is saved again, so its mark must change while that of the block stays.
  drawPage("home.svg", 100, 10);
  const now = await look();
  expect(Object.keys(now)).toEqual(["preferences.json", "pages/home.svg", "blocks/menu/a.svg"]);
  expect(now["pages/home.svg"]).not.toBe(before["pages/home.svg"]);
  expect(now["blocks/menu/a.svg"]).toBe(before["blocks/menu/a.svg"]);
});

test("pages are listed by name, with the next free one", async () => {
  for (const name of ["page2.svg", "page10.svg", "Page1.SVG", ".hidden.svg", "notes.txt"])
    writeFileSync(page(name), "");
  const list = async (project: string) => (await http.inject(`/api/project/${project}/pages`)).json();
  // Names are sorted character by character, which puts page10 before page2. Capitals do not
  // matter for what counts as a page or as taken: Page1.SVG takes page1, page2 is there, so page3
  // is the first free one. The hidden file and the text file are left out.
  expect(await list("Tide")).toEqual({ ok: true, pages: ["Page1", "page10", "page2"], suggested: "page3" });
  // A project that does not exist has an empty list rather than an error, but a name that no
  // project may have is refused.
  expect(await list("Nowhere")).toEqual({ ok: true, pages: [], suggested: "page1" });
  expect((await http.inject("/api/project/.git/pages")).statusCode).toBe(400);
});

// Each row gives pages as [width, height] and the size expected of a new one. Two pages of 1024 ×
// 768 outvote one of 800 × 600; with one page each, `a` wins over `b`; `Home` beats two equal
// pages. The page 40000 wide does not count, although it sorts first. A width given as text is
// taken, but a width of "0" spoils the height beside it, and the size comes from the pages again.
test.each([
  { when: "most pages have it", pages: { a: [800, 600], b: [1024, 768], c: [1024, 768] }, size: [1024, 768] },
  { when: "it sorts first among equals", pages: { b: [800, 600], a: [640, 480] }, size: [640, 480] },
  { when: "the page home has it", pages: { a: [9, 9], b: [9, 9], Home: [800, 600] }, size: [800, 600] },
  { when: "others are scroll backgrounds", pages: { a: [40000, 1024], b: [500, 400] }, size: [500, 400] },
  { when: "the page named has it", pages: { a: [9, 9], b: [7, 7] }, body: { from: "b" }, size: [7, 7] },
  {
    when: "it is given",
    pages: { a: [9, 9] },
    body: { width: "1920", height: 1080.5 },
    size: [1920, 1080.5],
  },
  {
    when: "only half of one is given",
    pages: { a: [9, 9] },
    body: { width: "0", height: 500 },
    size: [9, 9],
  },
])("a new page has a size when $when", async ({ pages, body = {}, size }) => {
  for (const [name, [width = 0, height = 0]] of Object.entries(pages)) drawPage(`${name}.svg`, width, height);
  const { width, height } = await create({ name: "new", ...body });
  expect([width, height]).toEqual(size);
});

const noName = "Page names use letters, digits, _ and -, and start with a letter.";
const noCue = (name: string) =>
  `"${name}" is a cue keyword — page(${name}) would not parse. Pick another name.`;

// The last row collides with intro.svg although the capitals differ: on disks that ignore case
// both names would be one file. The message repeats the name as it was asked for.
test.each([
  ["2nd", 400, noName],
  ["../x", 400, noName],
  ["Fade", 400, noCue("Fade")],
  ["Prand", 400, noCue("Prand")],
  ["Intro", 409, "pages/Intro.svg already exists."],
])("a page cannot be called %s", async (name, status, error) => {
  drawPage("intro.svg", 9, 9);
  expect(await create({ name })).toEqual({ status, ok: false, error });
  // A refused page leaves no file behind, and the one drawn before is still there.
  expect(readdirSync(page(""))).toEqual(["intro.svg"]);
});

test("two people who make one page at once get one", async () => {
  // The names differ only in a capital, so the second request must lose even where the disk would
  // keep both files.
  const replies = await Promise.all([create({ name: "a--b" }), create({ name: "A--b" })]);
  expect(replies.map(({ status }) => status)).toEqual([200, 409]);
  // Two hyphens would end the comment.
  expect(readFileSync(page("a--b.svg"), "utf8")).toMatch(/<!--(?:(?!--)[\s\S])*-->\s*<svg/);
});

test("a project that is not there gets no page", async () => {
  expect(await create({}, "Nowhere")).toEqual({
    status: 404,
    ok: false,
    error: 'Project "Nowhere" not found.',
  });
  // Not even a folder is made for the unknown project.
  expect(readdirSync(root)).toEqual(["Tide"]);
});
