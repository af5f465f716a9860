import { oscMonitor } from "../../control/oscOutput.ts";
import { snapshot } from "../../control/paramBus.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";

/** What this page sends as OSC, or would send while that is muted, and all live values of its signals. */
const REFRESH_MS = 200;
const OSC_STALE_MS = 3000;

const TAGS: Readonly<Record<string, string>> = {
  ...{ osc_obj2path: "o2p", osc_control: "ctrl", osc_rotate: "rot", osc_value: "val" },
  ...{ osc_audio_play: "audio", osc_audio_stop: "audio" },
};

const VIEWS = { osc: oscRows, signals: signalRows };
type MonitorTab = keyof typeof VIEWS;

let monitorTab: MonitorTab = "osc";
let refreshTimer: ReturnType<typeof setInterval> | undefined;

const rows = element("div", { class: "livecode-monitor-rows" });
const filter = element("input", {
  type: "text",
  placeholder: "filter...",
  "aria-label": "Filter",
  autocomplete: "off",
});
const clear = button("clear", clearActiveMonitor, { class: "button button--small" });
const tabs = (["osc", "signals"] as const).map((name) =>
  button(name, () => switchMonitorTab(name), { class: "livecode-tab", "data-monitor-tab": name }),
);

export const monitor = element(
  "div",
  { class: "livecode-section" },
  element("div", { class: "livecode-row" }, ...tabs, filter, clear),
  rows,
);

export function startSignalMonitor(): void {
  refreshTimer ??= setInterval(render, REFRESH_MS);
}

export function stopSignalMonitor(): void {
  clearInterval(refreshTimer);
  refreshTimer = undefined;
}

function switchMonitorTab(name: MonitorTab): void {
  if (name === monitorTab) return;
  monitorTab = name;
  filter.value = "";
  markTab();
  render();
}

function markTab(): void {
  for (const tab of tabs) tab.classList.toggle("active", tab.dataset["monitorTab"] === monitorTab);
  clear.hidden = monitorTab !== "osc";
}

function clearActiveMonitor(): void {
  oscMonitor.clear();
  render();
}

function render(): void {
  if (!rows.checkVisibility()) return;
  rows.replaceChildren(...VIEWS[monitorTab](filter.value.trim().toLowerCase()));
}

function oscRows(part: string): HTMLElement[] {
  const oldest = Date.now() - OSC_STALE_MS;
  return [...oscMonitor]
    .filter(([address]) => address.toLowerCase().includes(part))
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([address, { type, args, lastUpdated }]) => {
      const tag = TAGS[type] ?? type.replace(/^osc_/, "");
      const values = args.map((value) => written(value, 3)).join("  ");
      return row(lastUpdated < oldest ? "stale" : "", element("i", {}, tag), address, values);
    });
}

function signalRows(part: string): HTMLElement[] {
  const values = snapshot();
  const paths = Object.keys(values).filter((path) => path.toLowerCase().includes(part));
  return paths.sort().map((path) => row("", path, written(values[path], 4)));
}

function row(look: string, ...parts: (Node | string)[]): HTMLElement {
  return element(
    "div",
    { class: look },
    ...parts.map((part) => (part instanceof Node ? part : element("span", {}, part))),
  );
}

function written(value: unknown, decimals: number): string {
  return typeof value === "number" && !Number.isInteger(value) ? value.toFixed(decimals) : String(value);
}

markTab();
