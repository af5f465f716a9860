import { announce } from "../../core/windowEvents.ts";
import { fieldsOf } from "../engine/places.ts";
import { getByKind, listByKind, saveByKind } from "./itemEdits.ts";

/** What all launchers hold, by their uids, for a scene or a configuration to keep. */
export function copyLaunchers(): Readonly<Record<string, unknown>> {
  return Object.fromEntries(
    listByKind("launcher").map((uid) => [uid, structuredClone(getByKind("launcher", uid)?.data)]),
  );
}

/** Gives each launcher what it held then. */
export function recallLaunchers(kept: unknown): void {
  for (const [uid, launcher] of Object.entries(fieldsOf(kept)))
    saveByKind("launcher", uid, structuredClone(launcher));
  announce("controlxy:launcherRefresh", {});
}
