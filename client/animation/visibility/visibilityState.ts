import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { tabStorage } from "../../core/storage.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { project } from "../../state/project.ts";
import { showNotice } from "../../ui/noticeBar.ts";

/** Which elements are shown and hidden, by their uids, as each project keeps it. */
export type VisibilityState = Record<string, Choice>;

interface Choice {
  readonly visible?: unknown;
  /** Cues speak of this element, and one of them may have made the choice: it ends with the last of them. */
  readonly byCue?: boolean;
}

/** A burst of changes is saved once. */
const SAVE_MS = 1000;
const FILE = "ui-state.json";

/** What belongs to one project, also while another one opens. */
interface Kept {
  readonly of: string;
  state: VisibilityState;
  /** What concerns this screen alone comes back only here, after a reload. */
  own: VisibilityState;
  /** What was saved before has been read. */
  isWhole: boolean;
  /** What was saved before, asked for as the project began to open. */
  saved?: Promise<unknown> | undefined;
  timer?: Timer | undefined;
}

let kept: Kept = { of: "", state: {}, own: {}, isWhole: true };

export function visibilityState(): VisibilityState {
  return { ...kept.state, ...kept.own };
}

/** Undefined where nobody has chosen. */
export function keptVisibility(uid: string): boolean | undefined {
  const visible = (kept.own[uid] ?? kept.state[uid])?.visible;
  return typeof visible === "boolean" ? visible : undefined;
}

export function keepVisibility(uid: string, choice: Choice): void {
  keepOwn(without(kept.own, uid));
  kept.state = { ...kept.state, [uid]: choice };
}

/** Keeps a choice for this screen alone. */
export function keepOwnVisibility(uid: string, choice: Choice): void {
  keepOwn({ ...kept.own, [uid]: choice });
}

export function dropVisibility(uid: string): void {
  keepOwn(without(kept.own, uid));
  kept.state = without(kept.state, uid);
}

function without(state: VisibilityState, uid: string): VisibilityState {
  const { [uid]: _, ...others } = state;
  return others;
}

function keepOwn(own: VisibilityState): void {
  kept.own = own;
  const isAny = Object.keys(own).length > 0;
  tabStorage.set(ownKey(kept.of), isAny ? JSON.stringify(own) : null);
}

const ownKey = (name: string) => `velmora_ownView_${name}`;

/** Saves within a second, for the project that is open now. */
export function saveVisibilityState(): void {
  const saved = kept;
  callOff(saved.timer);
  saved.timer = runAfter(SAVE_MS, () => void save(saved));
}

/** Leaves the last project, for which all that has changed is saved, and begins with the one that opens. */
export function beginVisibilityState(): void {
  saveAtOnce();
  const of = project.currentProject ?? "";
  const own = JSON.parse(tabStorage.get(ownKey(of)) ?? "{}");
  kept = { of, state: {}, own, isWhole: false, saved: of ? read(of).catch(() => null) : undefined };
}

function saveAtOnce(): void {
  if (kept.timer === undefined) return;
  callOff(kept.timer);
  void save(kept);
}

/** Reads what the open project has saved; what has changed meanwhile stands. Answers whether there is any. */
export async function loadVisibilityState(): Promise<boolean> {
  const asked = kept;
  return (await complete(asked)) && asked === kept;
}

async function complete(asked: Kept): Promise<boolean> {
  if (!asked.of) return false;
  try {
    const early = asked.saved;
    asked.saved = undefined;
    const saved = (await early) ?? (await read(asked.of));
    if (typeof saved !== "object" || saved === null) return false;
    asked.state = { ...saved, ...asked.state };
    asked.isWhole = true;
    return true;
  } catch (error) {
    console.warn("[visibility] Failed to load state:", error);
    return false;
  }
}

async function read(name: string): Promise<unknown> {
  if (localProjectFS.isActiveForProject(name)) return localProjectFS.readJSON(FILE).catch(() => ({}));
  const response = await fetch(addressOf(name));
  return response.ok ? response.json() : null;
}

async function save(saved: Kept): Promise<void> {
  saved.timer = undefined;
  // One element's state would otherwise take the place of all that could not be read.
  if (!saved.of || !(saved.isWhole || (await complete(saved)))) return;
  const body = JSON.stringify(saved.state);
  try {
    if (localProjectFS.isActiveForProject(saved.of)) {
      await localProjectFS.writeText(FILE, body);
      return;
    }
    const headers = { "Content-Type": "application/json" };
    // The page may be about to close; a request that outlives it has to be short.
    const options = { method: "POST", headers, body, keepalive: body.length < 60_000 };
    const { status } = await fetch(addressOf(saved.of), options);
    if (status === 413)
      showNotice("So much is shown and hidden on this score that the server cannot save it.");
  } catch (error) {
    console.warn("[visibility] Failed to save state:", error);
  }
}

const addressOf = (name: string) => `/api/ui-state/${encodeURIComponent(name)}`;

addEventListener("pagehide", saveAtOnce);
