import {
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createFile, replaceFile } from "./replaceFile.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "velmora-files-"));
  writeFileSync(join(folder, "score.svg"), "old");
});
afterEach(() => rmSync(folder, { recursive: true }));

test("a write that breaks off leaves the old file and nothing else", async () => {
  async function* half() {
    yield "new, but only";
    throw new Error("no space left");
  }
  await expect(replaceFile(join(folder, "score.svg"), half())).rejects.toThrow("no space left");
  await expect(createFile(join(folder, "page.svg"), half())).rejects.toThrow("no space left");
  expect(readFileSync(join(folder, "score.svg"), "utf8")).toBe("old");
  expect(readdirSync(folder)).toEqual(["score.svg"]);
});

test("a new file has its name only once it is whole", async () => {
  async function* slowly() {
    yield "<svg";
    expect(readdirSync(folder)).not.toContain("page.svg");
    yield "/>";
  }
  await createFile(join(folder, "page.svg"), slowly());
  expect(readFileSync(join(folder, "page.svg"), "utf8")).toBe("<svg/>");
  expect(readdirSync(folder)).toEqual(["page.svg", "score.svg"]);
});

test("a linked file is replaced where it lies", async () => {
  symlinkSync("score.svg", join(folder, "link.svg"));
  await replaceFile(join(folder, "link.svg"), "new");
  expect(readFileSync(join(folder, "score.svg"), "utf8")).toBe("new");
  expect(lstatSync(join(folder, "link.svg")).isSymbolicLink()).toBe(true);
});

test("a new file never takes a name that is in use", async () => {
  await expect(createFile(join(folder, "score.svg"), "new")).rejects.toThrow("EEXIST");
  expect(readFileSync(join(folder, "score.svg"), "utf8")).toBe("old");
});
