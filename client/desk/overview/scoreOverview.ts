import { watchLayout } from "../../core/frame.ts";
import { publish, publishState } from "../../core/pageGlobals.ts";
import { storage } from "../../core/storage.ts";
import { unitsPerDrawingUnit } from "../../score/worldCoords.ts";
import { geometry, scoreDrawing } from "../../state/geometry.ts";
import { pageView } from "../../state/pageView.ts";
import { onPreference } from "../../state/preferences.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { placedScore } from "../../transport/jumps/placement.ts";
import { element } from "../../ui/element.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { tellSwitched } from "../../ui/switches.ts";
import { copyLayers } from "./copyLayers.ts";
import { watchOverviewPresses } from "./overviewPresses.ts";
import { type DrawnStrip, needsDrawing, placeInStrip, SPAN, type Strip, shiftFor } from "./stripRules.ts";

/**
 * A strip with the whole breadth of the score, for this screen alone: it shows where the music is, and a finger on it
 * takes one there. While the score scrolls, one picture is shifted, and nothing is measured or drawn.
 */
const STYLE = `
#score-overview {
  position: fixed;
  z-index: 8500;
  top: 64px;
  right: 12px;
  left: 12px;
  height: var(--velmora-overview-size, min(140px, 25vh));
  overflow: hidden;
  border: 1px solid var(--ink-faint);
  border-radius: var(--radius);
  background: var(--paper);
  box-shadow: var(--shadow);
  contain: strict;
}
#score-overview.vertical {
  bottom: 96px;
  left: auto;
  width: var(--velmora-overview-size, min(140px, 25vw));
  height: auto;
}
#score-overview.empty { visibility: hidden; }
#score-overview > * { position: absolute; top: 0; left: 0; pointer-events: none; }
#score-overview > svg { will-change: transform; }
#score-overview:not(.live) svg * { animation: none !important; transition: none !important; }
#score-overview > .ov-view {
  box-sizing: border-box;
  border: 2px solid var(--accent);
  border-radius: 3px;
  background: color-mix(in srgb, var(--accent) 14%, transparent);
}
#score-overview > .ov-playhead { background: var(--playhead); }`;

const picture = svgElement("svg", { preserveAspectRatio: "none", "aria-hidden": "true" });
const view = element("div", { class: "ov-view" });
const playhead = element("div", { class: "ov-playhead" });
const root = element("div", { id: "score-overview" }, view, playhead);
root.prepend(picture);
root.style.display = "none";

let isShown = false;
let isLive = false;
/** Px inside its border. */
let size = { width: 0, height: 0 };
let bound: SVGSVGElement | null = null;
let drawn: DrawnStrip | null = null;
let shift: number | null = null;
/** The view and the playhead as they are placed. */
let placed: readonly string[] = [];

/** Lays the strip ready, hidden, for a score's own buttons. Once, at the start of the page, with the key that hides it. */
export function initScoreOverview(key: string): void {
  if (root.isConnected) return;
  root.title = `Score overview — drag the view rectangle to move through the score, click to jump there (${key} hides)`;
  document.head.append(element("style", { id: "score-overview-style" }, STYLE));
  document.body.append(root);
  new MutationObserver(followDisplay).observe(root, {
    attributes: true,
    attributeFilter: ["style", "class"],
  });
  new ResizeObserver(([entry]) => {
    if (entry) size = entry.contentRect;
  }).observe(root);
  watchOverviewPresses(root, () => drawn);
  watchLayout(() => (isShown ? show : undefined));
  followDisplay();
}

/** Shows or hides it; unless `persist` is false, this device does so again with the same project. */
export function setScoreOverviewVisible(on: boolean, { persist = true } = {}): boolean {
  isShown = Boolean(on);
  // A score's button may have faded it out.
  Object.assign(root.style, { display: isShown ? "" : "none", opacity: "", pointerEvents: "" });
  followDisplay();
  if (persist) storage.set(storageKey(), isShown ? "1" : "0");
  return isShown;
}

export const isScoreOverviewShown = (): boolean => isShown;

export function toggleScoreOverview(): boolean {
  followDisplay();
  return setScoreOverviewVisible(!isShown);
}

/** What was chosen on this device goes before what the project prefers. */
function applyScoreOverviewDefault(preferred: unknown): boolean {
  const chosen = storage.get(storageKey());
  return setScoreOverviewVisible(chosen === null ? preferred === true : chosen === "1", { persist: false });
}

/** Live, it shows the animations of the score as well, and each of them is painted twice. */
export function setScoreOverviewLive(on?: boolean): boolean {
  const wished = on !== false;
  if (wished !== isLive) {
    isLive = wished;
    root.classList.toggle("live", isLive);
    bind(null);
  }
  return isLive;
}

const storageKey = () => `velmora.overview.${project.currentProject || "_"}`;

/** Whoever has shown or hidden it, this is how it stands. */
function followDisplay(): void {
  isShown = getComputedStyle(root).display !== "none";
  if (root.classList.contains("on") !== isShown) root.classList.toggle("on", isShown);
  tellSwitched();
}

function bind(drawing: SVGSVGElement | null): void {
  bound = drawing;
  drawn = null;
  picture.replaceChildren(...(drawing ? [copyLayers(drawing, isLive)] : []));
  if (isLive) picture.unpauseAnimations();
  else picture.pauseAnimations();
}

/** Asks nothing of the layout: the score has just been placed, and knows where it stands. */
function show(): void {
  const isScrolling = project._projectLoaded && pageView.pageState.mode === "scroll";
  const drawing = isScrolling ? scoreDrawing() : null;
  const strip = drawing && measure(drawing);
  root.classList.toggle("empty", !strip);
  if (!drawing || !strip) return;
  root.classList.toggle("vertical", strip.vertical);
  if (drawing !== bound) bind(drawing);
  const { playheadX } = transport;
  if (!drawn || needsDrawing(drawn, strip, playheadX)) drawn = draw(drawing, strip, playheadX);
  const next = shiftFor(drawn, playheadX, shift);
  if (next !== shift) picture.style.transform = translation(strip, next, 0);
  shift = next;
  placeMarks(strip, playheadX);
}

function measure(drawing: SVGSVGElement): Strip | null {
  const vertical = geometry.scrollMode === "vertical";
  const [length, breadth] = vertical ? [size.height, size.width] : [size.width, size.height];
  const { width = 0, height = 0 } = drawing.viewBox.baseVal ?? {};
  const across = (vertical ? width : height) * unitsPerDrawingUnit(drawing);
  return across > 0 && length > 0 && breadth > 0 && geometry.localScale
    ? { vertical, length, breadth, scale: breadth / across }
    : null;
}

function draw(drawing: SVGSVGElement, strip: Strip, playheadX: number): DrawnStrip {
  const { vertical, length, breadth, scale } = strip;
  const { x, y, width, height } = drawing.viewBox.baseVal;
  const units = unitsPerDrawingUnit(drawing);
  const span = (SPAN * length) / scale / units;
  const start = (vertical ? y : x) + playheadX / units - span / 2;
  const box = vertical ? [x, start, width, span] : [start, y, span, height];
  picture.setAttribute("viewBox", box.join(" "));
  const [wide, high] = vertical ? [breadth, SPAN * length] : [SPAN * length, breadth];
  const overhang = `${(-(SPAN - 1) / 2) * length}px`;
  const [left, top] = vertical ? ["0", overhang] : [overhang, "0"];
  Object.assign(picture.style, { width: `${wide}px`, height: `${high}px`, left, top });
  shift = null;
  return { ...strip, centre: playheadX };
}

/** In a score that scrolls they stand still, and the music goes by under them. */
function placeMarks(strip: Strip, playheadX: number): void {
  const score = placedScore();
  const scale = geometry.localScale;
  if (!score || !scale) return;
  const { vertical, breadth, length } = strip;
  const { left, top, windowWidth, windowHeight } = score;
  const [start, acrossStart] = vertical ? [top, left] : [left, top];
  const [window, acrossWindow] = vertical ? [windowHeight, windowWidth] : [windowWidth, windowHeight];
  const seen = placeInStrip(strip, playheadX, {
    start: -start / scale,
    size: window / scale,
    acrossStart: -acrossStart / scale,
    acrossSize: acrossWindow / scale,
  });
  const marks = [
    { mark: view, ...seen },
    { mark: playhead, along: length / 2 - 1, length: 2, across: 0, breadth },
  ];
  const places = marks.map(({ along, across, length: long, breadth: broad }) => {
    const [width, height] = vertical ? [broad, long] : [long, broad];
    return `transform: ${translation(strip, along, across)}; width: ${width.toFixed(1)}px; height: ${height.toFixed(1)}px`;
  });
  for (const [index, { mark }] of marks.entries()) {
    if (placed[index] !== places[index]) mark.style.cssText = places[index]!;
  }
  placed = places;
}

const translation = ({ vertical }: Strip, along: number, across: number) => {
  const [x, y] = vertical ? [across, along] : [along, across];
  return `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px)`;
};

onPreference("showScoreOverview", applyScoreOverviewDefault);
onPreference("scoreOverviewLive", setScoreOverviewLive);
publish({
  scoreOverview: {
    set: setScoreOverviewVisible,
    toggle: toggleScoreOverview,
    applyDefault: applyScoreOverviewDefault,
    setLive: setScoreOverviewLive,
  },
});
publishState<{ showScoreOverview: boolean }>({
  showScoreOverview: { get: () => isShown, set: (on) => setScoreOverviewVisible(on, { persist: false }) },
});
