import { projectNew } from "../projects/choose/createProject.ts";
import { projectImport } from "../projects/choose/importProject.ts";
import { newPage } from "../projects/choose/newPage.ts";
import { openProjectsDialog } from "../projects/choose/projectModal.ts";
import { openServerSettingsDialog } from "../projects/choose/serverSettings.ts";
import { openHelp, showSplashScreen, toggleSplashScreen } from "../projects/choose/startScreen.ts";
import { openScoreVersionsDialog } from "../projects/upkeep/scoreVersions.ts";
import { showPagePart } from "../ui/pageParts.ts";

/** What each entry of the main menu does, by its `data-value`. Projects and pages bring their own clicks. */
const ACTIONS: Readonly<Record<string, () => unknown>> = {
  "project-new": projectNew,
  "project-open": () => openProjectsDialog(),
  "project-import": projectImport,
  "page-new": newPage,
  "score-versions": openScoreVersionsDialog,
  "app-settings": openServerSettingsDialog,
  "audio-files": async () => (await import("../library/browser/audioBrowser.ts")).openAudioFileManager(),
  splash: () => (isSomethingOpen() ? toggleSplashScreen() : showSplashScreen()),
  help: openHelp,
};

export function initMainMenu(): void {
  showPagePart("audio-files");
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
