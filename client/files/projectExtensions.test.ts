/*
 * Runs the extension loader against a faked `fetch` and a faked importer, so that neither a server
 * nor real modules are needed. The loader keeps its state for the whole page, so each test ends by
 * unloading "my piece", and the next one starts with a fresh listing. Console output is muted but
 * recorded, since the warnings are part of what is checked.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { project } from "../state/project.ts";
import {
  callExtension,
  getExtensionFunction,
  hasExtensions,
  loadProjectExtensions,
  unloadProjectExtensions,
} from "./projectExtensions.ts";

beforeEach(() => {
  for (const level of ["log", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  // Functions are looked up in the current project alone, so without this each path would give "No
  // project loaded".
  project.currentProject = "my piece";
});
afterEach(() => {
  unloadProjectExtensions("my piece");
  vi.restoreAllMocks();
});

/**
 * A response's body can be read only once; the clone gives each request its own.
 */
const listFiles = (answer: Response) =>
  vi.spyOn(globalThis, "fetch").mockImplementation(async () => answer.clone());

test("a module that fails leaves the others callable, and a function that fails stops nobody", async () => {
  const asked = listFiles(Response.json(["a.js", "notes.txt", "b c.js"]));
  const load = () =>
    loadProjectExtensions("my piece", async (address) => {
      // The address must arrive encoded piece by piece. "a.js" fails here, and "notes.txt" is
      // filtered out before any import.
      if (address !== "/scores/my%20piece/extensions/b%20c.js") throw new SyntaxError("unexpected token");
      return {
        greet: ({ name }: { name: string }) => `hello ${name}`,
        fail: () => {
          throw new Error("oops");
        },
        size: 3,
      };
    });
  expect(Object.keys(await load())).toEqual(["b c"]);
  // The same object comes back because the loader keeps the promise, so three loads make one
  // request.
  expect(await load()).toBe(await load());
  expect(asked.mock.calls).toEqual([["/api/extensions/my%20piece"]]);

  expect(callExtension("b c.greet", { name: "you" })).toBe("hello you");
  expect(callExtension("b c.fail")).toBeUndefined();
  expect(console.error).toHaveBeenCalledWith("[Extensions] Error calling b c.fail:", expect.any(Error));
  for (const [path, reason] of [
    ["greet", 'Invalid function path: "greet" (expected "module.function")'],
    ["a.x", 'Module not found: "a"'],
    ["b c.size", 'Function not found: "b c.size"'],
  ]) {
    expect(getExtensionFunction(path!)).toBeNull();
    expect(console.warn).toHaveBeenLastCalledWith(`[Extensions] ${reason}`);
  }
});

test("a project without extensions is asked once", async () => {
  const asked = listFiles(new Response("", { status: 404 }));
  expect([await loadProjectExtensions("my piece"), await loadProjectExtensions("my piece")]).toEqual([
    {},
    {},
  ]);
  expect(asked).toHaveBeenCalledTimes(1);
});

test.each([
  [[], false],
  [["notes.txt"], false],
  [["broken.js"], true],
])("a project with %j in its folder of scripts has some: %s", async (files, has) => {
  listFiles(Response.json(files));
  // Each row has its own project name, because unloading does not clear the record of projects
  // with scripts.
  await loadProjectExtensions(`with ${files}`, () => Promise.reject(new SyntaxError("broken")));
  expect(hasExtensions(`with ${files}`)).toBe(has);
});
