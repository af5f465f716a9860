/*
 * Builds the checkboxes that show and hide the console's sections, and the body in which these
 * stand with their dividers. The boxes hold the state: apply reads them to set what is hidden,
 * save writes them to the project's preferences, and load fills them from there. Sections first
 * follow the boxes when load succeeds or a box is changed.
 */
import { CONSOLE } from "../../../common/preferences/rows.ts";
import { changePreferences, readPreferencesFile } from "../../files/preferencesFile.ts";
import { project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { makeDivider } from "./resizing.ts";

/** The parts of the live console, from top to bottom. Each project remembers which of them show. */
const KEYS = {
  target: "liveConsoleTarget",
  buffers: "liveConsoleBuffers",
  editor: "liveConsoleEditor",
  chat: "liveConsoleChat",
  monitor: "liveConsoleMonitor",
  output: "liveConsoleOutput",
} as const satisfies Record<string, keyof typeof CONSOLE>;
export type SectionName = keyof typeof KEYS;
/**
 * The order of KEYS is thereby the order of the checkboxes and of the sections on the page.
 */
const NAMES = Object.keys(KEYS) as SectionName[];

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
  const boxes = NAMES.map((name) => {
    const key = KEYS[name];
    return { name, key, box: element("input", { type: "checkbox", name, checked: CONSOLE[key].default }) };
  });
  const labels = boxes.map(({ key, box }) => element("label", {}, box, CONSOLE[key].label));
  const dividers = DIVIDED.map(([above, below]) => ({
    above,
    below,
    bar: makeDivider(sections[above], sections[below]),
  }));
  const isShown = (name: SectionName) => boxes.some((shown) => shown.name === name && shown.box.checked);

  function apply(): void {
    for (const name of NAMES) sections[name].hidden = !isShown(name);
    // A bar shows only between two visible neighbours. With chat hidden, both bars that name it
    // go.
    for (const { above, below, bar } of dividers) bar.hidden = !(isShown(above) && isShown(below));
  }

  async function save(): Promise<void> {
    if (!project.currentProject) return;
    try {
      // All keys are written together, not just the one that was changed.
      await changePreferences(Object.fromEntries(boxes.map(({ key, box }) => [key, box.checked])));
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
  // Changes bubble up from the boxes, so one listener serves them all. The page follows at once
  // and does not wait for the file.
  settings.addEventListener("change", () => {
    apply();
    void save();
  });
  // A bar stands right before the section below it. Chat, monitor and output get one; target,
  // buffers and editor do not.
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
        const preferences = await readPreferencesFile();
        if (!preferences) return;
        // A stored false is kept, as ?? passes over null and undefined alone; a key that is not
        // stored leaves its box as it was.
        for (const { key, box } of boxes) box.checked = Boolean(preferences[key] ?? box.checked);
        apply();
      } catch (error) {
        console.warn("[Live] Could not load panel preferences:", error);
      }
    },
  };
}
