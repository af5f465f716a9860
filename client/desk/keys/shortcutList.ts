import { EDIT_KEYS } from "../../contributions/editKeys.ts";
import { INK_KEYS } from "../../contributions/ink/inkKeys.ts";
import { element } from "../../ui/element.ts";
import { ESCAPE } from "../../ui/escape.ts";
import { pressedKey, typedKey } from "../../ui/keyNames.ts";
import { type KeyRow, keysOf } from "../../ui/keyTable.ts";
import { showPagePart } from "../../ui/pageParts.ts";
import { showPopup } from "../../ui/popups.ts";
import { ACTIONS } from "../actions/actions.ts";
import { CONSOLE_KEYS } from "../console/consoleKeys.ts";

interface Listed extends KeyRow {
  readonly listedAs?: string;
}

/** What keys do, by what it is for. A tool's keys have their meaning while it is in the hand. */
const PAGE: Readonly<Record<string, readonly Listed[]>> = {
  ...ACTIONS,
  Transport: [...ACTIONS.Transport, ESCAPE],
};
const TOOLS: Readonly<Record<string, readonly Listed[]>> = {
  Drawing: INK_KEYS,
  Editing: [...EDIT_KEYS, ...CONSOLE_KEYS],
};

/** All keys of the page, by what they are for. */
export function fillShortcutList(): void {
  const popup = document.getElementById("keybindings-popup");
  const close = element("button", { id: "close-keybindings", type: "button", class: "button" }, "Close");
  close.addEventListener("click", () => showPopup("keybindings-popup", false));
  popup?.replaceChildren(
    element("h2", {}, "Keyboard Shortcuts"),
    element(
      "div",
      { class: "shortcut-groups" },
      ...Object.entries(PAGE).map(([name, rows]) => section(name, linesOf(rows, typedKey))),
      ...Object.entries(TOOLS).map(([name, rows]) => section(name, linesOf(rows, pressedKey))),
    ),
    close,
  );
  showPagePart("shortcuts");
}

/** The keys of each line, by what it says. */
export function linesOf(rows: readonly Listed[], nameKey: (key: string) => string): Map<string, string> {
  const lines = new Map<string, string>();
  for (const row of rows) {
    const [key] = keysOf(row);
    const text = row.listedAs ?? row.label;
    if (!key || !text) continue;
    const before = lines.get(text);
    const name = nameKey(key);
    lines.set(text, before ? `${before} ${name}`.replace(" Ctrl+", " / ") : name);
  }
  return lines;
}

function section(name: string, lines: ReadonlyMap<string, string>): HTMLElement {
  const rows = [...lines].map(([text, keys]) =>
    element("tr", {}, element("td", {}, element("kbd", {}, keys)), element("td", {}, text)),
  );
  return element("section", {}, element("h3", {}, name), element("table", {}, ...rows));
}
