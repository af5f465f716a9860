/*
 * Builds the frame that the preset panels share: a title, tabs, and a refresh that follows the
 * kept items. Changes of items or scope reach refresh(), which passes them to the tabs while the
 * panel is open. A closed panel skips them and catches up when it is opened. The title doubles as
 * a place for short notices.
 */
import { scopeChanged } from "../../state/presetScope.ts";
import { element } from "../../ui/element.ts";
import { makePanel, type Panel } from "../../ui/panel.ts";
import { onItems } from "../items/openItems.ts";
import { itemsSaved } from "../items/savedItems.ts";
import type { PanelLook } from "./panelLook.ts";

export interface PanelTab {
  readonly name: string;
  readonly label: string;
  readonly content: readonly HTMLElement[];
  /**
   * Left out by tabs that have nothing to update.
   */
  refresh?(): void;
}

const NOTICE_MS = 1000;

/** A floating panel for presets, with its tabs. It shows what is kept, whoever changes it. */
export function makePresetPanel(look: PanelLook, tabs: readonly PanelTab[], ...above: HTMLElement[]) {
  const { prefix, title } = look;
  const buttons = tabs.map(({ name, label }) =>
    element("button", { type: "button", class: "controlxy-tab", "data-tab": name }, label),
  );
  const contents = tabs.map(({ name, content }) =>
    element("div", { class: "controlxy-tab-content", "data-tab": name }, ...content),
  );
  const panel: Panel = makePanel(
    { id: `${prefix}-preset-panel`, heading: title },
    ...above,
    element("div", { class: "controlxy-tabs" }, ...buttons),
    ...contents,
  );
  panel.title.classList.add("controlxy-panel-title");

  function openTab(index: number): void {
    // Buttons and contents were made from the same list, so one index fits both.
    for (const parts of [buttons, contents])
      for (const [at, part] of parts.entries()) part.classList.toggle("active", at === index);
  }

  function refresh(): void {
    if (panel.isOpen()) for (const tab of tabs) tab.refresh?.();
  }

  let noticeEnds: ReturnType<typeof setTimeout> | undefined;

  /** In place of the title, for a moment. */
  function notice(text: string): void {
    // Stops the timer of the notice before, which would cut this one short: with notices at 0 and
    // 600 ms, the title comes back at 1600 and not at 1000.
    clearTimeout(noticeEnds);
    panel.title.textContent = text;
    noticeEnds = setTimeout(() => {
      panel.title.textContent = title;
    }, NOTICE_MS);
  }

  for (const [index, button] of buttons.entries()) button.addEventListener("click", () => openTab(index));
  openTab(0);
  // The class is set before the refresh, and closing passes through here too, where refresh() does
  // nothing.
  panel.onToggled(() => {
    panel.panel.classList.toggle("controlxy-panel-visible", panel.isOpen());
    refresh();
  });
  onItems(refresh);
  scopeChanged.on(refresh);
  itemsSaved.on(() => notice(look.saved));

  // What callers get is the panel itself with refresh, notice and a toggle built on its open
  // state.
  return { ...panel, refresh, notice, toggle: () => (panel.isOpen() ? panel.close() : panel.open()) };
}
