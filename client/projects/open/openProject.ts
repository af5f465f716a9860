import { publish } from "../../core/pageGlobals.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { fetchProjects, type ListedProject } from "../choose/projectListing.ts";

export interface ProjectLoader {
  /** Settles when the project is there or has failed, and answers which; it reports a failure itself. */
  load(name: string, options?: { readonly resetOnLoad?: boolean }): Promise<boolean>;
  isLoading(): boolean;
  /** Reads the open project's pages again, for the menu and the page picker. */
  refreshPages?(): Promise<unknown>;
}

let loader: ProjectLoader | null = null;

/**
 * Menus and dialogs open projects, and an opened project rebuilds menus and closes dialogs. The loader
 * registers here, so that neither has to import the other.
 */
export function registerProjectLoader(projectLoader: ProjectLoader): void {
  loader = projectLoader;
}

/** Opens a project from its beginning, known to exist or not. */
export async function openProject(name: string): Promise<boolean> {
  return (await loader?.load(name, { resetOnLoad: true })) ?? false;
}

export async function refreshPages(): Promise<void> {
  await loader?.refreshPages?.();
}

/** Opens the project when the server has it. Answers whether a load was started. */
export async function openProjectByName(name: string): Promise<boolean> {
  if (!name || !loader) return false;
  if (loader.isLoading()) {
    showNotice(`Another project is still opening. Choose “${name}” again when it is there.`);
    return false;
  }
  // When the listing itself fails, the load is the one to say what is wrong.
  const listing = await fetchProjects().catch((): ListedProject[] | null => null);
  const listed = listing?.find((project) => project.name === name);
  if (listed?.problem) {
    showNotice(`“${name}” cannot be opened. ${listed.problem}`);
    return false;
  }
  if (listing && !listed) {
    console.warn(`[openProject] "${name}" is not in the projects folder or the demos`);
    showNotice(`“${name}” is no longer on the server. It may have been renamed or moved.`);
    return false;
  }
  if (loader.isLoading()) return false;
  void openProject(name);
  return true;
}

publish({ openProjectByName });
