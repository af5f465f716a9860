import { publish } from "../../core/pageGlobals.ts";
import type { PresetTarget } from "../engine/target.ts";

type Name = PresetTarget<unknown>["name"];

/** They come with their first use. */
const PANELS = {
  xy: async () => (await import("./controlXYPresetUI.ts")).panel,
  o2p: async () => (await import("./o2pPresetUI.ts")).panel,
};

/** Their letters, with Alt and Shift. */
const LETTERS = { P: "xy", O: "o2p" } as const;

export async function togglePresetPanel(name: Name): Promise<void> {
  (await PANELS[name]()).toggle();
}

/** Also while somebody types, and where the letter with Alt is another sign. */
addEventListener("keydown", (event) => {
  if (!event.altKey || !event.shiftKey) return;
  for (const [letter, name] of Object.entries(LETTERS)) {
    if (event.key !== letter && event.code !== `Key${letter}`) continue;
    event.preventDefault();
    void togglePresetPanel(name);
  }
});

const forScripts = (name: Name) => ({
  show: async () => (await PANELS[name]()).open(),
  hide: async () => (await PANELS[name]()).close(),
  toggle: () => togglePresetPanel(name),
  refresh: async () => (await PANELS[name]()).refresh(),
});

publish({ controlXYPresetUI: forScripts("xy"), o2pPresetUI: forScripts("o2p") });
