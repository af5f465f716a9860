/*
 * Fills the shortcut popup with a heading, one table for each section of keys and a button that
 * closes it, then has the page part for shortcuts shown.
 */
import { element } from "../../ui/element.ts";
import { showPagePart } from "../../ui/pageParts.ts";
import { showPopup } from "../../ui/popups.ts";
import { keySections } from "./keySections.ts";

/** All keys of the page, by what they are for. */
export function fillShortcutList(): void {
  const popup = document.getElementById("keybindings-popup");
  const close = element("button", { id: "close-keybindings", type: "button", class: "button" }, "Close");
  close.addEventListener("click", () => showPopup("keybindings-popup", false));
  // Replaces what was there, so filling it again doubles nothing.
  popup?.replaceChildren(
    element("h2", {}, "Keyboard Shortcuts"),
    element(
      "div",
      { class: "shortcut-groups" },
      ...[...keySections()].map(([name, lines]) => section(name, lines)),
    ),
    close,
  );
  showPagePart("shortcuts");
}

function section(name: string, lines: ReadonlyMap<string, string>): HTMLElement {
  // The map goes from text to keys, but a row shows the keys first.
  const rows = [...lines].map(([text, keys]) =>
    element("tr", {}, element("td", {}, element("kbd", {}, keys)), element("td", {}, text)),
  );
  return element("section", {}, element("h3", {}, name), element("table", {}, ...rows));
}
