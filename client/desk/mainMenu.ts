/*
 * Wires the main menu in two ways. Fixed entries are looked up by their `data-value` when the menu
 * announces a selection, while the tools, session and view submenus are built from the action
 * table, and their items perform the action on their own click. A click on the menu button refills
 * the project list and rereads the state of the built items. Both exported functions attach
 * listeners to elements they look up at once, so the menu has to be on the page before they run.
 */
import { projectNew } from "../projects/choose/createProject.ts";
import { projectImport } from "../projects/choose/importProject.ts";
import { newPage } from "../projects/choose/newPage.ts";
import { populateProjectMenu } from "../projects/choose/projectMenus.ts";
import { openProjectsDialog } from "../projects/choose/projectModal.ts";
import { openServerSettingsDialog } from "../projects/choose/serverSettings.ts";
import { openHelp } from "../projects/choose/startScreen.ts";
import { openScoreVersionsDialog } from "../projects/upkeep/scoreVersions.ts";
import { element } from "../ui/element.ts";
import { typedKey } from "../ui/keyNames.ts";
import { keysOf } from "../ui/keyTable.ts";
import { showPagePart } from "../ui/pageParts.ts";
import { type Action, isOff, perform } from "./actions/action.ts";
import { ACTIONS, type ActionGroup } from "./actions/actions.ts";
import { VIEW } from "./actions/view.ts";
import { openPreferencesDialog } from "./preferences/preferencesDialog.ts";

/** What each entry of the main menu does, by its `data-value`. Projects and pages bring their own clicks. */
const ENTRIES: Readonly<Record<string, () => unknown>> = {
  "project-new": projectNew,
  "project-open": () => openProjectsDialog(),
  "project-import": projectImport,
  "page-new": newPage,
  "score-versions": openScoreVersionsDialog,
  "app-settings": openServerSettingsDialog,
  "audio-files": async () => (await import("../library/browser/audioBrowser.ts")).openAudioFileManager(),
  preferences: openPreferencesDialog,
  splash: () => perform(VIEW.startScreen),
  shortcuts: () => perform(VIEW.shortcuts),
  help: openHelp,
};

export function initMainMenu(): void {
  showPagePart("audio-files");
  showPagePart("preferences");
  const menu = document.querySelector("#hamburger-container .velmora-menu");
  // A selection without an item, or with a value that has no entry here, ends quietly at the
  // optional call.
  menu?.addEventListener("velmora:select", (event) => {
    const item = event instanceof CustomEvent ? event.detail?.item : null;
    if (item instanceof HTMLElement) ENTRIES[item.dataset.value ?? ""]?.();
  });
  // A piece may have come into the folder since.
  menuButton()?.addEventListener("click", () => void populateProjectMenu());
}

/** Offers what the page can do by keys, so that a finger reaches it as well. */
export function fillActionMenus(): void {
  fillMenu("tools-submenu", ["Tools"]);
  fillMenu("session-submenu", ["Session"]);
  fillMenu("view-submenu", ["Transport", "View"]);
}

function fillMenu(id: string, groups: readonly ActionGroup[]): void {
  // Only an explicit false keeps an action out. One that says nothing about a menu is offered.
  const offered = groups.flatMap((group) => ACTIONS[group]).filter(({ menu }) => menu !== false);
  const items = offered.map((action) => ({ action, item: menuItem(action) }));
  const menu = document.getElementById(id);
  menu?.replaceChildren(...items.map(({ item }) => item));
  menu?.parentElement?.removeAttribute("data-needs");
  // They may have been switched by keys since, and the device locked.
  menuButton()?.addEventListener("click", () => {
    for (const { action, item } of items) {
      // Only actions with an `isOn` are built as `menuitemcheckbox`, the role that a checked state
      // goes with.
      if (action.isOn) item.setAttribute("aria-checked", String(action.isOn()));
      item.classList.toggle("disabled", isOff(action));
      item.setAttribute("aria-disabled", String(isOff(action)));
    }
  });
}

const menuButton = () => document.querySelector("#hamburger-dropdown > button");

function menuItem(action: Action): HTMLElement {
  const { label, isOn } = action;
  // An action with several keys shows just the first, and one without keys gets no `kbd`.
  const [key] = keysOf(action);
  const item = element(
    "div",
    { class: "velmora-menu-item", role: isOn ? "menuitemcheckbox" : "menuitem", tabindex: "-1" },
    label,
    ...(key ? [element("kbd", { "aria-hidden": "true" }, typedKey(key))] : []),
  );
  // The state is asked for again here, because it may have changed since the menu was opened, and
  // `aria-disabled` by itself stops no click.
  item.addEventListener("click", () => {
    if (!isOff(action)) void perform(action);
  });
  return item;
}
