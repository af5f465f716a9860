/*
 * Runs the saving and loading of items against localStorage and a stubbed server, with fake timers
 * in place of the real waits. The stub notes each request that has a body in told, and answers the
 * others from onServer by project. Tests start as Ann in the project Tide, with nothing kept and
 * the preset scope "user", then edit items, move the clock past the debounces and compare what is
 * listed, stored or told.
 */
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
  // With the clock standing still, the patience of loadItems cannot run out, so an awaited load
  // ends only once the server's answer has been dealt with.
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
  // Opening the project may still send what the test before left pending, so the list is emptied
  // last.
  told.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const names = () => listByKind("o2pPreset");

test("what was kept just before another project opens is there afterwards", async () => {
  saveByKind("o2pPreset", "calm", { pad: {} });
  // Not awaited on purpose: the pending preset is written and the lists are swapped before the
  // first wait, so the next line already sees Dunes.
  void loadItems("Dunes");
  expect(names()).toEqual([]);
  await loadItems("Tide");
  expect(names()).toEqual(["calm"]);
  deleteByKind("o2pPreset", "calm");
  // After 500 ms the device timer has written the deletion, while the server timer, due at 2000,
  // is still pending.
  vi.advanceTimersByTime(500);
  await loadItems("Tide");
  expect(names()).toEqual([]);
});

test("performers who share a tablet find their own again", async () => {
  const become = (name: string) => {
    identity.localClientName = name;
    // The new name takes effect only when a client list arrives, since that is what calls
    // followPerformer.
    handleSocketMessage('{"type":"client_list","clients":[]}');
  };
  saveByKind("o2pPreset", "calm", "Ann's");
  become("Anna");
  // Nothing is kept under Anna yet, so she goes on with Ann's list; her storm is later saved under
  // her name alone.
  expect(names()).toEqual(["calm"]);
  saveByKind("o2pPreset", "storm", "Anna's");
  become("Ann");
  expect(names()).toEqual(["calm"]);
  become("Anna");
  expect(names()).toEqual(["calm", "storm"]);
});

test("the composition's presets reach the server, the last one that is deleted as well", async () => {
  presets.presetScope = "composition";
  // This launcher stays among the untouched, so it never enters unsent.
  getOrCreateByKind("o2pLauncher", "group", { banks: [] });
  saveByKind("o2pPreset", "calm", 1);
  await vi.advanceTimersByTimeAsync(2000);
  deleteByKind("o2pPreset", "calm");
  await vi.advanceTimersByTimeAsync(2000);
  const change = (calm: unknown) => ({
    url: "/api/controlxy-presets/changes",
    body: expect.objectContaining({ projectId: "Tide", presets: { calm } }),
  });
  // The deleted preset is gone from the items, but its key is still in unsent, and so it is told
  // as null.
  expect(told).toEqual([change(1), change(null)]);
});

test("a preset that a full disk has not taken reaches the server once there is room", async () => {
  // Only the first request gets this answer; a 500 counts as "waits", which sets the retry after
  // 5000 ms.
  const answers = [() => Response.json({ ok: false, error: "Full." }, { status: 500 })];
  const server = fetch;
  vi.stubGlobal("fetch", async (...asked: Parameters<typeof fetch>) => answers.pop()?.() ?? server(...asked));
  saveByKind("preset", "calm", 1);
  await vi.advanceTimersByTimeAsync(2000);
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(told).toMatchObject([{ body: { padPresets: { calm: 1 } } }]);
});

test("what is kept of pads is everybody's, also what an older version has kept for one of them", async () => {
  const item = (name: string, data: number) => ({ id: name, kind: "preset", name, data });
  saveByKind("launcher", "pad", { currentBank: 3, banks: [] });
  // Both timers have to fire first: a pending one would make loadItems write Ann's entry again,
  // over the older one put there below.
  await vi.advanceTimersByTimeAsync(2000);
  const older = { version: 1, items: [item("high", 1), item("low", 1)] };
  localStorage.setItem("velmora_controlxy_user_v1:Tide:Ann", JSON.stringify(older));
  onServer["Tide"] = { padPresets: { low: 2 }, padLaunchers: { pad: { banks: ["theirs"] } } };
  await loadItems("Tide");
  // The server has no "high", so Ann's 1 joins the composition; it does have "low", and its 2 wins
  // over her 1.
  expect(["high", "low"].map((name) => getByKind("preset", name)?.data)).toEqual([1, 2]);
  expect(getByKind("launcher", "pad")?.data).toEqual({ currentBank: 3, banks: ["theirs"] });
  told.length = 0;
  await vi.advanceTimersByTimeAsync(2000);
  expect(told).toMatchObject([{ body: { padPresets: { high: 1 }, padLaunchers: {} } }]);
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
  // With the browser's storage empty, calm can only come back from the folder's file.
  localStorage.clear();
  await loadItems("Tide");
  expect(listByKind("o2pPreset")).toEqual(["storm", "calm"]);
  expect(told).toEqual([]);
  // afterEach does not undo spies, and the tests that follow need the server again.
  vi.restoreAllMocks();
});

test("a launcher that nobody has touched gives way to the composition's", async () => {
  getOrCreateByKind("o2pLauncher", "group", "empty");
  onServer["Tide"] = { launchers: { group: "theirs" }, presets: { calm: 1 } };
  // Loading empties the untouched list, so the placeholder cannot hide what the server has.
  await loadItems("Tide");
  expect(getByKind("o2pLauncher", "group")?.data).toBe("theirs");
  expect(listByKind("o2pPreset")).toEqual(["calm"]);
});

test("what the server tells of a project that has been left changes nothing", async () => {
  onServer["Tide"] = { presets: { calm: 1 } };
  // The second call raises the load count before Tide's answer arrives, so that answer is dropped.
  await Promise.all([loadItems("Tide"), loadItems("Dunes")]);
  expect(listByKind("o2pPreset")).toEqual([]);
});
