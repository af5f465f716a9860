import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, describe, expect, test } from "vitest";
import { assertSafeProjectName, decodePathElements, makeProjectPaths, pathElements } from "./projectPaths.ts";

const root = realpathSync(mkdtempSync(join(tmpdir(), "velmora-paths-")));
afterAll(() => rmSync(root, { recursive: true }));

const folders = { userDir: join(root, "mine"), demosDir: join(root, "demos") };
for (const folder of ["mine/Tide/audio", "demos/Tide", "demos/Dunes", "samples"]) {
  mkdirSync(join(root, folder), { recursive: true });
}
for (const project of ["mine/Tide", "demos/Tide", "demos/Dunes"]) {
  writeFileSync(join(root, project, "score.svg"), "<svg/>");
}
writeFileSync(join(root, "samples/kick.wav"), "");
symlinkSync(join(root, "samples"), join(root, "mine/Tide/audio/samples"));
symlinkSync(join(root, "mine/Tide/audio"), join(root, "mine/Tide/sounds"));

test.each(["", ".", "..", ".git", "GIT~1", "a/b", "a\\b", "a\0", "a\nb", "shared", "x".repeat(201), 7])(
  "%j is no project name",
  (name) => expect(() => assertSafeProjectName(name)).toThrow("cannot be the name"),
);

test.each(["Étude nº 3", "__proto__", "a..b", "x".repeat(200)])("%j is a project name", (name) =>
  expect(() => assertSafeProjectName(name)).not.toThrow(),
);

describe("addresses", () => {
  test("are decoded once, element by element", () => {
    expect(decodePathElements("pages/intro%20two.svg")).toEqual(["pages", "intro two.svg"]);
    expect(decodePathElements("a%252e/")).toEqual(["a%2e"]);
  });

  test.each(["..", "a/../b", "%2e%2e/x", "a%2fb", "a%5cb", "a%00", "a//b", "/etc", "", "%zz"])(
    "%j names no file",
    (path) => expect(() => decodePathElements(path)).toThrow(),
  );

  test("a path in a form is not decoded", () =>
    expect(pathElements("100%25/a.txt")).toEqual(["100%25", "a.txt"]));
});

describe("files of a project", () => {
  const { findProject, resolveProjectFile } = makeProjectPaths(folders);

  test.each([
    ["Tide", "mine/Tide/pages/intro.svg"],
    ["Dunes", "demos/Dunes/pages/intro.svg"],
    ["New", "mine/New/pages/intro.svg"],
  ])("of %s lie in the user's folder first, then among the demos", async (project, path) => {
    expect(await resolveProjectFile(project, "pages/intro.svg")).toBe(join(root, path));
  });

  test("are found however a Mac has written their names", async () => {
    const [typed, there] = ["Flöten/tief für drei.wav", "Flöten/tief für drei.wav".normalize("NFD")];
    const place = join(root, "mine/Tide/audio", there);
    mkdirSync(dirname(place));
    writeFileSync(place, "");
    expect(await resolveProjectFile("Tide", "audio", typed)).toBe(place);
    const beside = join(dirname(place), "höher.wav");
    expect(await resolveProjectFile("Tide", "audio/Flöten/höher.wav")).toBe(beside);
  });

  test("follow a projects folder that the user changes", async () => {
    const changing = { ...folders };
    const paths = makeProjectPaths(changing);
    changing.userDir = join(root, "elsewhere");
    expect(await paths.findProject("Tide")).toBe(join(root, "demos/Tide"));
    expect(await findProject("New")).toBeNull();
  });

  test.each([
    ".git/config",
    "audio/.GIT/hooks/post-commit",
    ".git. ./config",
    ".git::$INDEX_ALLOCATION/config",
    "Git~1/config",
    ".g\u200cit/config",
    ".hg/hgrc",
  ])("%j belongs to version control", async (path) => {
    expect(() => pathElements(path)).toThrow("version control");
    await expect(resolveProjectFile("Tide", path)).rejects.toThrow("version control");
  });

  test.each([".gitignore", "audio/.backup/legit.wav", "digit/1.svg"])("%j is a file like others", (path) =>
    expect(resolveProjectFile("Tide", ...pathElements(path))).resolves.toMatch(path),
  );

  test.each(["../Dunes/score.svg", "..", "a/../../b", "a\0b"])("%j is refused", (path) =>
    expect(resolveProjectFile("Tide", path)).rejects.toThrow("leads out of the project"),
  );

  test("a link out of the project serves only when the machine's owner made it", async () => {
    const strangers = makeProjectPaths(folders, [4242]);
    expect(await resolveProjectFile("Tide", "audio", "samples/kick.wav")).toMatch(
      "Tide/audio/samples/kick.wav",
    );
    await expect(strangers.resolveProjectFile("Tide", "audio", "samples/kick.wav")).rejects.toThrow(
      "leads out",
    );
    expect(await strangers.resolveProjectFile("Tide", "sounds/new.wav")).toMatch("Tide/sounds/new.wav");
  });
});
