import type { StoredPreferences } from "../../common/preferences/preferences.ts";
import { publish, publishFields, publishState } from "../core/pageGlobals.ts";
import type { Scope } from "../core/scope.ts";

export interface ProjectState {
  /** Set before anything of the project loads. */
  currentProject: string | undefined;
  /** What the project's file says. `readPreference` makes sense of it. */
  velmoraPrefs: StoredPreferences;
  /** Page names, in the order of the menu. */
  projectPages: readonly string[];
  /** The project has a scrolling score, not pages alone. */
  scrollModeAvailable: boolean;
  _projectLoaded: boolean;
}

export const project: ProjectState = {
  currentProject: undefined,
  velmoraPrefs: { overlayMode: "addr" },
  projectPages: [],
  scrollModeAvailable: false,
  _projectLoaded: false,
};

let mountedScope: Scope | null = null;

/** The scope of the drawing now mounted; null without one. */
export function drawingScope(): Scope | null {
  return mountedScope;
}

/** Ends the scope of the drawing that was mounted before, and gives the next one its own. */
export function replaceDrawingScope(next: Scope | null): void {
  mountedScope?.dispose();
  mountedScope = next;
}

export type ProjectFolder = "audio" | "pages" | "text" | "texts" | "video" | "images" | "extensions";

/** Where the open project's files of one kind are served, relative to the page. */
export function projectPath(folder: "" | ProjectFolder): string {
  const base = `scores/${encodeURIComponent(project.currentProject ?? "")}/`;
  return folder ? `${base}${folder}/` : base;
}

const FOLDER_OF_KIND: Readonly<Record<string, ProjectFolder>> = {
  audio: "audio",
  text: "text",
  video: "video",
  page: "pages",
};

/** The path of a file as cues name it; a kind without a folder of its own lies beside the score. */
function resolveProjectPath(kind: string, file: string): string {
  return file && projectPath(FOLDER_OF_KIND[kind] ?? "") + file;
}

publish({ resolveProjectPath });
publishFields(project, ...(Object.keys(project) as (keyof ProjectState)[]));
publishState({
  currentProjectName: { get: () => project.currentProject },
  projectBase: { get: () => projectPath("") },
  svgDir: { get: () => projectPath("") },
  audioDir: { get: () => projectPath("audio") },
  textDir: { get: () => projectPath("text") },
  pagesDir: { get: () => projectPath("pages") },
  videoDir: { get: () => projectPath("video") },
  imageDir: { get: () => projectPath("images") },
  sharedDir: { get: () => "shared/" },
});
