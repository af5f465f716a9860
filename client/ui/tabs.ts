import { element } from "./element.ts";

export interface Tab {
  readonly name: string;
  readonly content: readonly HTMLElement[];
}

export interface Tabs {
  readonly bar: HTMLElement;
  readonly panels: readonly HTMLElement[];
  /** Brings one to the front, and what it needs is then shown. */
  activate(name: string): void;
  /** Shows or hides a tab. When the one in front goes, the first comes forward. */
  show(name: string, isShown: boolean): void;
}

/** Sheets that lie on one another, with their names in a row above. */
export function makeTabs(id: string, tabs: readonly Tab[]): Tabs {
  const made = tabs.map(({ name, content }, index) => {
    const panelId = `${id}-panel-${index}`;
    const tab = element(
      "button",
      { type: "button", class: "vlm-dialog-tab", role: "tab", "aria-controls": panelId },
      name,
    );
    tab.addEventListener("click", () => activate(name));
    const panel = element(
      "div",
      { id: panelId, class: "vlm-dialog-tab-content", role: "tabpanel", "aria-label": name },
      ...content,
    );
    return { name, tab, panel };
  });

  function activate(name: string): void {
    for (const each of made) {
      const isActive = each.name === name;
      each.tab.classList.toggle("active", isActive);
      each.tab.setAttribute("aria-selected", String(isActive));
      each.panel.classList.toggle("active", isActive);
    }
  }

  activate(tabs[0]?.name ?? "");
  return {
    bar: element("div", { class: "vlm-dialog-tabs", role: "tablist" }, ...made.map(({ tab }) => tab)),
    panels: made.map(({ panel }) => panel),
    activate,
    show(name, isShown) {
      const shown = made.find((each) => each.name === name);
      if (!shown) return;
      shown.tab.hidden = !isShown;
      if (!isShown && shown.tab.classList.contains("active")) activate(tabs[0]?.name ?? "");
    },
  };
}
