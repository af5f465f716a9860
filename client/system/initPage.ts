import { restoreDarkMode } from "../desk/darkMode.ts";
import { initMainMenu } from "../desk/mainMenu.ts";
import { initHintDialog } from "../projects/choose/hintDialog.ts";
import { initLocalFolderButton } from "../projects/choose/localFolderButton.ts";
import { initProjectModal } from "../projects/choose/projectModal.ts";
import { initStartScreen } from "../projects/choose/startScreen.ts";
import { initDropdowns } from "../ui/dropdowns.ts";

/** Brings the page's own menus and dialogs to life: all that needs neither a score nor a room. */
export function initPage(): void {
  initDropdowns();
  restoreDarkMode();
  initHintDialog();
  initLocalFolderButton();
  initMainMenu();
  initProjectModal();
  initStartScreen();
}
