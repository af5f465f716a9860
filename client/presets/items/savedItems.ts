import { onConnect, onMessage } from "../../core/room.ts";
import { announce, makePageEvent } from "../../core/windowEvents.ts";
import { performerName } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { type ControlItem, sameThing } from "./controlItem.ts";
import { compositionKey, keep, performerKey, readKept } from "./keptItems.ts";
import { changeOpenItems, itemIndex, openItems } from "./openItems.ts";
import { changePresetFile, readPresetFile, type Taken } from "./presetFile.ts";
import { changesOf, isEverybodys, itemsOfRecord, mergeItems, type Unsent } from "./serverItems.ts";
import { uniqueId } from "./uniqueId.ts";

/** A burst of changes is one write into the browser's storage, and one word to the server. */
const SAVE_DEBOUNCE_MS = 500;
const SERVER_SAVE_DEBOUNCE_MS = 2000;
/** Until the server is asked again to take what it could not. */
const RETRY_MS = 5000;
/** A score does not wait any longer for a server that has its hands full. */
const ANSWER_MS = 3000;

let deviceTimer: ReturnType<typeof setTimeout> | undefined;
let serverTimer: ReturnType<typeof setTimeout> | undefined;
/** The last word to the server. Reading waits for it. */
let telling: Promise<Taken> = Promise.resolve("yes");
let loads = 0;

export const projectName = () => project.currentProject || "unknown_project";

/** Reads what this browser keeps of a project, at once, and what the server does, for which the promise waits. */
export async function loadItems(name = projectName()): Promise<void> {
  const load = ++loads;
  saveNow();
  const performer = performerName();
  changeOpenItems({
    project: name,
    performer,
    untouched: [],
    ...(readKept(compositionKey(name)) ?? { items: [], unsent: new Map() }),
    userItems: readKept(performerKey(name, performer))?.items ?? [],
  });
  announce("controlxy:loaded", {
    project: name,
    presetCount: countOf("preset"),
    sequenceCount: countOf("sequence"),
    configCount: countOf("configuration"),
  });
  const patience = new Promise((resolve) => setTimeout(resolve, ANSWER_MS));
  await Promise.race([hearServer(name, () => load === loads), patience]);
}

/** What is on the way to the server comes before what it answers. */
async function hearServer(name: string, isAwaited: () => boolean): Promise<void> {
  await telling;
  const record = await readPresetFile(name);
  if (!record || !isAwaited()) return;
  const fromServer = itemsOfRecord(record, uniqueId);
  const { items, userItems, unsent } = openItems();
  const merged = mergeItems(record, fromServer, [...items, ...everybodysAmong(userItems, items)], unsent);
  const ids = new Set(merged.items.map(({ id }) => id));
  changeOpenItems({ ...merged, userItems: userItems.filter(({ id }) => !ids.has(id)) });
  keepOnDevice();
  if (merged.unsent.size > 0) save();
  if (fromServer.length > 0)
    announce("controlxy:serverLoaded", { project: name, serverItemCount: fromServer.length });
}

/** Older versions kept what belongs to all for the one who had made it: it joins the composition, unless that has its like. */
function everybodysAmong(userItems: readonly ControlItem[], items: readonly ControlItem[]): ControlItem[] {
  const known = new Set(items.map(sameThing));
  return userItems.filter((item) => isEverybodys(item.kind) && !known.has(sameThing(item)));
}

/** This browser has kept the composition's items. */
export const itemsSaved = makePageEvent<{
  readonly project: string;
  readonly itemCount: number;
  readonly userItemCount: number;
}>("controlxy:saved");

export function save(): void {
  if (!openItems().project) return;
  clearTimeout(deviceTimer);
  clearTimeout(serverTimer);
  deviceTimer = setTimeout(() => {
    deviceTimer = undefined;
    const { project, items, userItems } = openItems();
    if (!keepOnDevice()) return;
    itemsSaved.tell({ project, itemCount: items.length, userItemCount: userItems.length });
  }, SAVE_DEBOUNCE_MS);
  tellServerIn(SERVER_SAVE_DEBOUNCE_MS);
}

function tellServerIn(ms: number): void {
  serverTimer = setTimeout(async () => {
    serverTimer = undefined;
    const { project } = openItems();
    if (await tellServer()) announce("controlxy:serverSaved", { project });
  }, ms);
}

/** Answers whether the browser has kept the composition's items. */
export function forceSave(): boolean {
  clearTimeout(deviceTimer);
  clearTimeout(serverTimer);
  deviceTimer = serverTimer = undefined;
  if (!openItems().project) return false;
  const isKept = keepOnDevice();
  void tellServer();
  return isKept;
}

/** Saves what waits for it: that belongs to the project, and to the performer, that are there now. */
function saveNow(): void {
  if (deviceTimer !== undefined || serverTimer !== undefined) forceSave();
}

function keepOnDevice(): boolean {
  const { project, performer, items, userItems, unsent } = openItems();
  keep(performerKey(project, performer), { items: userItems });
  return keep(compositionKey(project), { items, unsent });
}

/** Tells what has changed here since it was last told. What it does not take waits for the next time. */
async function tellServer(): Promise<boolean> {
  const { project, items, unsent } = openItems();
  if (unsent.size === 0) return true;
  telling = telling.then(() => changePresetFile(project, changesOf(unsent.keys(), items)));
  const taken = await telling;
  if (taken === "yes") markTold(project, unsent);
  else if (taken === "waits" && project === openItems().project && serverTimer === undefined)
    tellServerIn(RETRY_MS);
  return taken === "yes";
}

/** What has changed again meanwhile has yet to be told. */
function markTold(name: string, told: Unsent): void {
  const rest = (unsent: Unsent) => new Map([...unsent].filter(([key, time]) => told.get(key) !== time));
  if (name === openItems().project) {
    changeOpenItems({ unsent: rest(openItems().unsent) });
    keepOnDevice();
    return;
  }
  const kept = readKept(compositionKey(name));
  if (kept) keep(compositionKey(name), { ...kept, unsent: rest(kept.unsent) });
}

/**
 * A tablet is handed on, or its performer takes another name: whoever has kept something here under that name finds it
 * again, and anybody else goes on with what there is. The presets of the one before stay under theirs.
 */
function followPerformer(): void {
  const { project, performer, userItems } = openItems();
  const name = performerName();
  if (!project || name === performer) return;
  saveNow();
  const kept = readKept(performerKey(project, name));
  changeOpenItems({ performer: name, userItems: kept?.items ?? userItems });
  if (!kept) save();
}

const countOf = (kind: string) => itemIndex().get(kind)?.size ?? 0;

// The room lists its clients after each change of a name.
onMessage("client_list", followPerformer);
onConnect(() => {
  if (openItems().unsent.size > 0) save();
});
// A cue recalls on every screen what one of them has just kept.
onMessage("project_data_refreshed", ({ project: where, source }) => {
  const load = loads;
  if (source === "presets" && where === openItems().project) void hearServer(where, () => load === loads);
});
addEventListener("pagehide", saveNow);
