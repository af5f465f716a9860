/*
 * Keeps a list of project names in browser storage as JSON and tells listeners after each write.
 * Reading falls back to an empty list when the stored text cannot be parsed or is no array.
 */
import { makeListeners } from "../../core/listeners.ts";
import { storage } from "../../core/storage.ts";

const RECENT_PROJECTS_KEY = "velmoraRecentProjects";
const MAX_RECENT = 12;

const changes = makeListeners("[recent projects] A list was not renewed:");

/** The names this browser opened last, most recent first. */
export function getRecentProjects(): string[] {
  try {
    const stored: unknown = JSON.parse(storage.get(RECENT_PROJECTS_KEY) ?? "[]");
    return Array.isArray(stored) ? stored.filter((name) => typeof name === "string") : [];
  } catch {
    return [];
  }
}

export function recordRecentProject(name: string): void {
  if (!name) return;
  // Dropping the name before it is put in front prevents a duplicate: opening B on [A, B] gives
  // [B, A].
  const others = getRecentProjects().filter((recent) => recent !== name);
  storage.set(RECENT_PROJECTS_KEY, JSON.stringify([name, ...others].slice(0, MAX_RECENT)));
  changes.tell();
}

export const onRecentProjectsChange = changes.add;
