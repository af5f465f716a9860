import { storage } from "../../core/storage.ts";
import type { Toggle } from "./toggleRules.ts";

/** What this browser remembers of toggles, by the uids of their animations. */
const OSC_KEY = "velmora.oscToggleState";
const STATES_KEY = "velmora.toggleStates";

type Saved = Readonly<Record<string, Readonly<Record<string, unknown>> | undefined>>;

/** Null for what nobody has switched on. */
export function readToggle(uid: string): Toggle | null {
  const { oscMode, oscColor } = read(OSC_KEY)[uid] ?? {};
  const { stateIndex, color } = read(STATES_KEY)[uid] ?? {};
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

function write(key: string, uid: string, entry: object): void {
  storage.set(key, JSON.stringify({ ...read(key), [uid]: entry }));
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
