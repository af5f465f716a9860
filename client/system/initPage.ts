import { initializeDarkModeToggle } from "./darkMode.ts";
import { initDropdowns } from "./dropdowns.ts";
import { initFullscreenButton } from "./fullscreen.ts";
import { initHintDialog } from "./hintDialog.ts";
import { initLocalFolderButton } from "./localFolderButton.ts";
import { initMainMenu } from "./mainMenu.ts";
import { initProjectModal } from "./projectModal.ts";
import { initStartScreen } from "./startScreen.ts";

/** Brings the page's own menus and dialogs to life: all that needs neither a score nor a room. */
export function initPage(): void {
  initDropdowns();
  initializeDarkModeToggle();
  initFullscreenButton();
  initHintDialog();
  initLocalFolderButton();
  initMainMenu();
  initProjectModal();
  initStartScreen();
}
