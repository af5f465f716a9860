/*
 * Lets page scripts open, close, toggle and refresh the two preset panels by name. Each call
 * awaits the panel's module before acting, so hiding or refreshing a panel that was never shown
 * loads its code too.
 */
import { publish } from "../../core/pageGlobals.ts";
import type { PresetTarget } from "../engine/target.ts";

type Name = PresetTarget<unknown>["name"];

/** The panels' modules, which are loaded with their first use. */
const PANELS = {
  xy: async () => (await import("./controlXYPresetUI.ts")).panel,
  o2p: async () => (await import("./o2pPresetUI.ts")).panel,
};

export async function togglePresetPanel(name: Name): Promise<void> {
  (await PANELS[name]()).toggle();
}

const forScripts = (name: Name) => ({
  show: async () => (await PANELS[name]()).open(),
  hide: async () => (await PANELS[name]()).close(),
  toggle: () => togglePresetPanel(name),
  refresh: async () => (await PANELS[name]()).refresh(),
});

publish({ controlXYPresetUI: forScripts("xy"), o2pPresetUI: forScripts("o2p") });
