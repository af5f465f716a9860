import { projectNew } from "./createProject.ts";
import { projectImport } from "./importProject.ts";
import { newPage } from "./newPage.ts";
import { openProjectsDialog } from "./projectModal.ts";
import { openScoreVersionsDialog } from "./scoreVersions.ts";
import { openServerSettingsDialog } from "./serverSettings.ts";
import { openHelp, showSplashScreen, toggleSplashScreen } from "./startScreen.ts";

/** What each entry of the main menu does, by its `data-value`. Projects and pages bring their own clicks. */
const ACTIONS: Readonly<Record<string, () => unknown>> = {
  "project-new": projectNew,
  "project-open": () => openProjectsDialog(),
  "project-import": projectImport,
  "page-new": newPage,
  "score-versions": openScoreVersionsDialog,
  "app-settings": openServerSettingsDialog,
  splash: () => (isSomethingOpen() ? toggleSplashScreen() : showSplashScreen()),
  help: openHelp,
};

export function initMainMenu(): void {
  document
    .querySelector("#hamburger-container .velmora-menu")
    ?.addEventListener("velmora:select", (event) => {
      const item = event instanceof CustomEvent ? event.detail?.item : null;
      if (item instanceof HTMLElement) ACTIONS[item.dataset.value ?? ""]?.();
    });
}

/** Else there is nothing behind the start screen, also when a project could not be opened. */
function isSomethingOpen(): boolean {
  return document.querySelector("#score, #pageSVG") !== null;
}
