import { changePreferences, readPreferences } from "../../files/preferencesFile.ts";
import { project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { makeDivider } from "./resizing.ts";

/** The parts of the live console, from top to bottom. Each project remembers which of them show. */
const NAMES = ["target", "buffers", "editor", "chat", "monitor", "output"] as const;
export type SectionName = (typeof NAMES)[number];

/** Between these, a bar gives room to the one or the other. */
const DIVIDED = [
  ["editor", "chat"],
  ["chat", "monitor"],
  ["monitor", "output"],
] as const;

export interface Sections {
  readonly settings: HTMLElement;
  readonly body: HTMLElement;
  /** Asks the project's preferences what shows. */
  load(): Promise<void>;
}

export function makeSections(sections: Readonly<Record<SectionName, HTMLElement>>): Sections {
  const boxes = NAMES.map((name) => element("input", { type: "checkbox", name, checked: true }));
  const labels = boxes.map((box) => element("label", {}, box, capitalized(box.name)));
  const dividers = DIVIDED.map(([above, below]) => ({
    above,
    below,
    bar: makeDivider(sections[above], sections[below]),
  }));
  const isShown = (name: SectionName) => boxes.some((box) => box.name === name && box.checked);

  function apply(): void {
    for (const name of NAMES) sections[name].hidden = !isShown(name);
    for (const { above, below, bar } of dividers) bar.hidden = !(isShown(above) && isShown(below));
  }

  async function save(): Promise<void> {
    if (!project.currentProject) return;
    try {
      await changePreferences(Object.fromEntries(boxes.map((box) => [keyOf(box.name), box.checked])));
      console.log("[Live] Panel preferences saved");
    } catch (error) {
      console.warn("[Live] Could not save panel preferences:", error);
    }
  }

  const settings = element(
    "fieldset",
    { class: "livecode-settings", hidden: true, "aria-label": "Sections" },
    ...labels,
  );
  settings.addEventListener("change", () => {
    apply();
    void save();
  });
  const parts = NAMES.flatMap((name) => {
    const { bar } = dividers.find(({ below }) => below === name) ?? {};
    return bar ? [bar, sections[name]] : [sections[name]];
  });
  return {
    settings,
    body: element("div", { class: "livecode-body" }, ...parts),
    async load() {
      if (!project.currentProject) return;
      try {
        const preferences = await readPreferences();
        if (!preferences) return;
        for (const box of boxes) box.checked = Boolean(preferences[keyOf(box.name)] ?? box.checked);
        apply();
      } catch (error) {
        console.warn("[Live] Could not load panel preferences:", error);
      }
    },
  };
}

const capitalized = (name: string): string => name.charAt(0).toUpperCase() + name.slice(1);

const keyOf = (name: string): string => `liveConsole${capitalized(name)}`;
