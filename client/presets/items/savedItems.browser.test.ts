import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handleSocketMessage } from "../../core/room.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { identity } from "../../state/identity.ts";
import { presets } from "../../state/presetScope.ts";
import { deleteByKind, getByKind, getOrCreateByKind, listByKind, saveByKind } from "./itemEdits.ts";
import { openItemsForTests } from "./openItemsForTests.ts";
import { loadItems } from "./savedItems.ts";

const told: { url: string; body: unknown }[] = [];
/** By project. */
let onServer: Record<string, object>;

beforeEach(async () => {
  vi.useFakeTimers();
  onServer = {};
  vi.stubGlobal("fetch", async (url: string, options?: RequestInit) => {
    if (options?.body) told.push({ url, body: JSON.parse(String(options.body)) });
    const name = new URL(url, location.href).searchParams.get("projectId") ?? "";
    return Response.json(options?.body ? { ok: true } : (onServer[name] ?? {}));
  });
  identity.localClientName = "Ann";
  presets.presetScope = "user";
  await openItemsForTests();
  await loadItems();
  told.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const names = () => listByKind("preset");

test("what was kept just before another project opens is there afterwards", async () => {
  saveByKind("preset", "calm", { pad: {} });
  void loadItems("Dunes");
  expect(names()).toEqual([]);
  await loadItems("Tide");
  expect(names()).toEqual(["calm"]);
  deleteByKind("preset", "calm");
  vi.advanceTimersByTime(500);
  await loadItems("Tide");
  expect(names()).toEqual([]);
});

test("performers who share a tablet find their own again", async () => {
  const become = (name: string) => {
    identity.localClientName = name;
    handleSocketMessage('{"type":"client_list","clients":[]}');
  };
  saveByKind("preset", "calm", "Ann's");
  become("Anna");
  expect(names()).toEqual(["calm"]);
  saveByKind("preset", "storm", "Anna's");
  become("Ann");
  expect(names()).toEqual(["calm"]);
  become("Anna");
  expect(names()).toEqual(["calm", "storm"]);
});

test("the composition's presets of faders reach the server, the last one that is deleted as well", async () => {
  presets.presetScope = "composition";
  getOrCreateByKind("o2pLauncher", "group", { banks: [] });
  saveByKind("preset", "pads", {});
  saveByKind("o2pPreset", "calm", 1);
  await vi.advanceTimersByTimeAsync(2000);
  deleteByKind("o2pPreset", "calm");
  await vi.advanceTimersByTimeAsync(2000);
  const change = (calm: unknown) => ({
    url: "/api/controlxy-presets/changes",
    body: { projectId: "Tide", presets: { calm }, sequences: {}, launchers: {} },
  });
  expect(told).toEqual([change(1), change(null)]);
});

test("a project in a folder keeps them there, and whoever opens it elsewhere finds them", async () => {
  const files = new Map([["controlxy-presets.json", '{"presets":{"storm":1}}']]);
  vi.spyOn(localProjectFS, "isActiveForProject").mockReturnValue(true);
  vi.spyOn(localProjectFS, "hasFile").mockImplementation(async (path) => files.has(path));
  vi.spyOn(localProjectFS, "readJSON").mockImplementation(async (path) => JSON.parse(files.get(path)!));
  vi.spyOn(localProjectFS, "writeText").mockImplementation(async (path, text) => void files.set(path, text));
  presets.presetScope = "composition";
  await loadItems("Tide");
  saveByKind("o2pPreset", "calm", 2);
  await vi.advanceTimersByTimeAsync(2000);
  localStorage.clear();
  await loadItems("Tide");
  expect(listByKind("o2pPreset")).toEqual(["storm", "calm"]);
  expect(told).toEqual([]);
  vi.restoreAllMocks();
});

test("a launcher that nobody has touched gives way to the composition's", async () => {
  getOrCreateByKind("o2pLauncher", "group", "empty");
  onServer["Tide"] = { launchers: { group: "theirs" }, presets: { calm: 1 } };
  await loadItems("Tide");
  expect(getByKind("o2pLauncher", "group")?.data).toBe("theirs");
  expect(listByKind("o2pPreset")).toEqual(["calm"]);
});

test("what the server tells of a project that has been left changes nothing", async () => {
  onServer["Tide"] = { presets: { calm: 1 } };
  await Promise.all([loadItems("Tide"), loadItems("Dunes")]);
  expect(listByKind("o2pPreset")).toEqual([]);
});
