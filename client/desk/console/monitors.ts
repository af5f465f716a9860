/*
 * Draws a list that is kept fresh by polling. While the timer runs, render asks the view of the
 * current tab for its lines, narrowed by the filter, and brings the rows in step with them. Both
 * views return lines of the same shape, so render and makeRow need not know which tab is on.
 */
import { oscMonitor } from "../../control/oscOutput.ts";
import { snapshot } from "../../control/paramBus.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";

/** What this page sends as OSC, or would send while that is muted, and all live values of its signals. */
const REFRESH_MS = 200;
/**
 * With the clock at 10000, an address last updated at 6900 is stale, and one updated at 7000 is
 * not yet.
 */
const OSC_STALE_MS = 3000;

const TAGS: Readonly<Record<string, string>> = {
  osc_obj2path: "o2p",
  osc_control: "ctrl",
  osc_rotate: "rot",
  osc_value: "val",
  osc_audio_play: "audio",
  osc_audio_stop: "audio",
};

interface Line {
  /** What kind of message it is, its name and its values. */
  readonly texts: readonly [string, string, string];
  /**
   * Signals leave it out: they are read afresh each time and have no age here.
   */
  readonly isStale?: boolean;
}

const VIEWS = { osc: oscLines, signals: signalLines };
type MonitorTab = keyof typeof VIEWS;

let monitorTab: MonitorTab = "osc";
/** What stands in the rows. */
let written: readonly string[] = [];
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
  // A second start keeps the running timer. A new one would overwrite the handle, and the first
  // could no longer be stopped.
  refreshTimer ??= setInterval(render, REFRESH_MS);
}

export function stopSignalMonitor(): void {
  clearInterval(refreshTimer);
  // Without this, the next start would take the cleared timer for a running one and do nothing.
  refreshTimer = undefined;
}

function switchMonitorTab(name: MonitorTab): void {
  if (name === monitorTab) return;
  monitorTab = name;
  // The filter was typed for the names of the other list, and would hide most or all of this one.
  filter.value = "";
  markTab();
  render();
}

function markTab(): void {
  for (const tab of tabs) tab.classList.toggle("active", tab.dataset["monitorTab"] === monitorTab);
  // Signals come from a snapshot of current values, so there is nothing to clear on their tab.
  clear.hidden = monitorTab !== "osc";
}

function clearActiveMonitor(): void {
  oscMonitor.clear();
  render();
}

function render(): void {
  // Rows that nobody can see are not worth the work. Leaving here touches neither the rows nor
  // written, so the two still agree next time.
  if (document.hidden || !rows.checkVisibility()) return;
  const lines = VIEWS[monitorTab](filter.value.trim().toLowerCase());
  while (rows.childElementCount > lines.length) rows.lastElementChild?.remove();
  // A large score has thousands of signals, and most stand still.
  const before = written;
  // One text for each line, with its staleness, so a row that only grows old is redrawn too. Lines
  // are compared by position: if a, b, c become a, c, the last row is removed, the first is kept
  // and the second is replaced.
  written = lines.map(({ texts, isStale }) => `${isStale} ${texts.join("\n")}`);
  for (const [index, line] of lines.entries()) {
    const row = rows.children[index];
    if (!row) rows.append(makeRow(line));
    else if (written[index] !== before[index]) row.replaceWith(makeRow(line));
  }
}

function makeRow({ texts, isStale = false }: Line): HTMLElement {
  return element("div", { class: isStale ? "stale" : "" }, ...texts.map((text) => element("span", {}, text)));
}

function oscLines(part: string): Line[] {
  const oldest = Date.now() - OSC_STALE_MS;
  return [...oscMonitor]
    .filter(([address]) => address.toLowerCase().includes(part))
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([address, { type, args, lastUpdated }]) => {
      // osc_rotate becomes rot by the table. A type that the table lacks only loses its prefix.
      const tag = TAGS[type] ?? type.replace(/^osc_/, "");
      const values = args.map((value) => asText(value, 3)).join("  ");
      return { texts: [tag, address, values], isStale: lastUpdated < oldest };
    });
}

function signalLines(part: string): Line[] {
  const values = snapshot();
  const paths = Object.keys(values).filter((path) => path.toLowerCase().includes(part));
  return paths.sort().map((path) => ({ texts: ["", path, asText(values[path], 4)] }));
}

function asText(value: unknown, decimals: number): string {
  // With 3 decimals, 0.5 becomes 0.500, while 2 stays 2 and texts stay as they are.
  return typeof value === "number" && !Number.isInteger(value) ? value.toFixed(decimals) : String(value);
}

markTab();
