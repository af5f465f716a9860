import { storage } from "../../core/storage.ts";
import { project } from "../../state/project.ts";
import type { Toggle } from "./toggleRules.ts";

/** What this browser remembers of toggles, by uid. Each entry names its project: another one may use the same uid. */
const OSC_KEY = "velmora.oscToggleState";
const STATES_KEY = "velmora.toggleStates";

type Saved = Readonly<Record<string, Readonly<Record<string, unknown>> | undefined>>;

/** Null for what nobody has switched on. */
export function readToggle(uid: string): Toggle | null {
  const { oscMode, oscColor } = entryOf(OSC_KEY, uid);
  const { stateIndex, color } = entryOf(STATES_KEY, uid);
  const state = Number.isInteger(stateIndex) ? Number(stateIndex) : 0;
  if (oscMode !== true && state === 0) return null;
  return {
    oscMode: oscMode === true,
    oscColor: textOrNull(oscColor),
    stateIndex: state,
    color: textOrNull(color),
    isOwn: false,
  };
}

export function saveToggle(uid: string, { oscMode, oscColor, stateIndex, color }: Toggle): void {
  write(OSC_KEY, uid, { oscMode, oscColor });
  write(STATES_KEY, uid, { stateIndex, color });
}

export function forgetSavedToggles(): void {
  for (const key of [OSC_KEY, STATES_KEY]) storage.set(key, null);
}

function entryOf(key: string, uid: string): NonNullable<Saved[string]> {
  const entry = read(key)[uid];
  if (!entry) return {};
  // One that names none, as a script may write it, is of the project that finds it first.
  if (!entry["project"]) write(key, uid, entry);
  else if (entry["project"] !== project.currentProject) return {};
  return entry;
}

function write(key: string, uid: string, entry: object): void {
  const saved = { ...read(key), [uid]: { ...entry, project: project.currentProject } };
  storage.set(key, JSON.stringify(saved));
}

function read(key: string): Saved {
  try {
    const saved: unknown = JSON.parse(storage.get(key) ?? "{}");
    return typeof saved === "object" && saved !== null ? Object.assign(Object.create(null), saved) : {};
  } catch {
    return {};
  }
}

function textOrNull(value: unknown): string | null {
  return typeof value === "string" ? value : null;
}
