/*
 * Runs the local folder against the browser's own private file system, with a picker that hands
 * over an empty "Quartet" before each test. The module keeps its open folder and its watcher from
 * one test to the next, so the setup opens the folder and the teardown closes it. Change events
 * gather in one shared array, which is emptied after closing because closing announces a change
 * too.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { project } from "../state/project.ts";
import { reachMoment } from "../state/projectLife.ts";
import { localProjectFS } from "./localProjectFS.ts";
import { preferServedCopy } from "./projectFiles.ts";

const changes: unknown[] = [];
const noteChange = (event: Event) => changes.push((event as CustomEvent).detail);

beforeEach(async () => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const root = await navigator.storage.getDirectory();
  // Removing rejects when no such folder is there yet, which is as good as removed.
  await root.removeEntry("Quartet", { recursive: true }).catch(() => {});
  const folder = await root.getDirectoryHandle("Quartet", { create: true });
  window.showDirectoryPicker = async () => folder;
  await localProjectFS.openLocalFolder();
  // Listens only now, so that the opening just above is not among the changes.
  addEventListener("localfs:change", noteChange);
});
afterEach(() => {
  localProjectFS.close();
  removeEventListener("localfs:change", noteChange);
  changes.length = 0;
  vi.restoreAllMocks();
});

test("files are found and made by their path, for the project of the folder's very name", async () => {
  // Empty steps of a path are dropped, so both writes reach one file and the second replaces the
  // first.
  await localProjectFS.writeText("/pages//deep/home.json", `{"a":1}`);
  await localProjectFS.writeText("pages/deep/home.json", `{"a":2}`);
  expect(await localProjectFS.readJSON("pages/deep/home.json")).toEqual({ a: 2 });
  expect([
    await localProjectFS.hasFile("pages/deep/home.json"),
    await localProjectFS.hasFile("none"),
  ]).toEqual([true, false]);
  expect(["Quartet", "quartet"].map(localProjectFS.isActiveForProject)).toEqual([true, false]);
});

test("a folder is found again on the next visit, until it is closed", async () => {
  expect(await localProjectFS.tryRestoreFolder()).toBe(true);
  localProjectFS.close();
  expect(changes).toEqual([
    { active: true, name: "Quartet" },
    { active: false, name: null },
  ]);
  await expect(localProjectFS.readText("score.svg")).rejects.toThrow("No local folder open");
  // Closing does not wait until the kept handle is deleted, so this asks until it is gone.
  await vi.waitFor(async () => expect(await localProjectFS.tryRestoreFolder()).toBe(false));
});

test("a save by another program is announced, and nothing else", async () => {
  const saved = vi.fn();
  addEventListener("localfs:scorechanged", saved);
  await localProjectFS.writeText("score.svg", "<svg/>");
  // The first look only notes the time of the file, so the write before it is no news.
  localProjectFS.startWatcher("score.svg", 10);
  await new Promise((resolve) => setTimeout(resolve, 60));
  expect(saved).not.toHaveBeenCalled();
  // Each try writes again, since the watcher notices a save only at a later look.
  await vi.waitFor(async () => {
    await localProjectFS.writeText("score.svg", "<svg><g/></svg>");
    expect(saved.mock.lastCall?.[0].detail).toEqual({ file: "score.svg" });
  });
  removeEventListener("localfs:scorechanged", saved);
});

test("publishing updates the server's project and leaves out what lies about", async () => {
  for (const path of ["score.svg", ".DS_Store", "score.svg~", ".cache/a.txt", "audio/full.wav"]) {
    await localProjectFS.writeText(path, "x");
  }
  const sent: unknown[] = [];
  vi.spyOn(window, "fetch").mockImplementation(async (address, init) => {
    // This very error text counts as success: the project is there and gets updated.
    if (address === "/api/project/new")
      return Response.json({ ok: false, error: "Project already exists" }, { status: 409 });
    const path = init?.body instanceof FormData ? init.body.get("path") : null;
    sent.push([address, path]);
    return new Response("no room", { status: path === "audio/full.wav" ? 507 : 200 });
  });
  // Skipped are ".DS_Store" and "score.svg~" by their names and "audio/full.wav" by the 507. The
  // file "a.txt" goes up, as only its own name is tested for a leading dot.
  expect(await localProjectFS.publishToServer("my piece")).toEqual({ ok: true, uploaded: 2, skipped: 3 });
  expect(sent.toSorted()).toEqual(
    [".cache/a.txt", "audio/full.wav", "score.svg"].map((path) => ["/api/project/my%20piece/file", path]),
  );
});

test("a folder with the name of the project on the page is another project, until it is opened itself", async () => {
  // No folder may be open at the "opening" moment, or "Quartet" would be noted as the project's
  // home at once.
  localProjectFS.close();
  project.currentProject = "Quartet";
  await reachMoment("opening");
  vi.stubGlobal("fetch", async () => new Response(null, { status: 404 }));
  await localProjectFS.openLocalFolder();
  expect(localProjectFS.isActiveForProject("Quartet")).toBe(false);
  await preferServedCopy("Quartet");
  expect(localProjectFS.isActiveForProject("Quartet")).toBe(true);
  vi.unstubAllGlobals();
});
