import { element } from "../../ui/element.ts";
import { showPagePart } from "../../ui/pageParts.ts";
import { showPopup } from "../../ui/popups.ts";
import { ACTIONS, type Action } from "../actions.ts";

interface Shortcut {
  readonly key: string;
  readonly group: string;
  readonly label: string;
}

/** Keys that other modules handle. */
const EXTERNAL_KEYS: readonly Shortcut[] = [
  { key: "← →", group: "Transport", label: "Seek back / forward" },
  { key: "↓ ↑", group: "Transport", label: "Previous / next rehearsal mark" },
  { key: "+  −", group: "Transport", label: "Speed up / down" },
  { key: "Esc", group: "Transport", label: "Back out of the current tool, panel or popup" },
  { key: "D E V", group: "Drawing", label: "Draw / eraser / select (while drawing)" },
  { key: "S", group: "Drawing", label: "Toggle scope of selection" },
  { key: "Del", group: "Drawing", label: "Delete selection" },
  { key: "Ctrl+Z / Y", group: "Editing", label: "Undo / redo" },
  { key: "Ctrl+C / V", group: "Editing", label: "Copy / paste" },
  { key: "Ctrl+Enter", group: "Editing", label: "Run line in live console" },
  { key: "Ctrl+J", group: "Editing", label: "Cue browser in live console" },
];

const KEY_LABELS: Readonly<Record<string, string>> = { " ": "Space", PageDown: "PgDn", PageUp: "PgUp" };

export const keyLabel = (key: string): string => KEY_LABELS[key] ?? key;

/** All keys of the page, by what they are for. */
export function fillShortcutList(): void {
  const popup = document.getElementById("keybindings-popup");
  const ofActions = Object.values<Action>(ACTIONS).flatMap(({ key, group, label }) =>
    key ? [{ key, group, label }] : [],
  );
  const all = [...ofActions, ...EXTERNAL_KEYS];
  const groups = [...new Set(all.map(({ group }) => group))];
  const close = element("button", { id: "close-keybindings", type: "button", class: "button" }, "Close");
  close.addEventListener("click", () => showPopup("keybindings-popup", false));
  popup?.replaceChildren(
    element("h2", {}, "Keyboard Shortcuts"),
    element(
      "div",
      { class: "shortcut-groups" },
      ...groups.map((name) =>
        section(
          name,
          all.filter(({ group }) => group === name),
        ),
      ),
    ),
    close,
  );
  showPagePart("shortcuts");
}

function section(name: string, shortcuts: readonly Shortcut[]): HTMLElement {
  const rows = shortcuts.map(({ key, label }) =>
    element("tr", {}, element("td", {}, element("kbd", {}, keyLabel(key))), element("td", {}, label)),
  );
  return element("section", {}, element("h3", {}, name), element("table", {}, ...rows));
}
