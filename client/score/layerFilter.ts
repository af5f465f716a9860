import { readPreference } from "../../common/preferences/preferences.ts";
import { publish } from "../core/pageGlobals.ts";
import { runAfter } from "../core/runAfter.ts";
import { storage } from "../core/storage.ts";
import { geometry, scoreDrawing } from "../state/geometry.ts";
import { identity } from "../state/identity.ts";
import { project } from "../state/project.ts";
import { onProject } from "../state/projectLife.ts";
import { transport } from "../state/transport.ts";
import { readBarInsets } from "../ui/barInsets.ts";
import { element } from "../ui/element.ts";
import { showNotice } from "../ui/noticeBar.ts";
import { drawnNameOf } from "./drawnName.ts";
import { fitPart, type Stretch } from "./fitPart.ts";
import { onTurned } from "./heldUpright.ts";
import { movesAll } from "./movesAll.ts";
import { findPart, findPartFile } from "./partNames.ts";
import { buildScoreFileField, saveScoreFileFromForm } from "./scoreFileChoice.ts";
import { clampZoom, getZoom, isZoomChosen, setZoom } from "./scoreZoom.ts";

/** A score's parts are the top layers of its drawing. A performer may choose one on their device: the others stand back. */
interface PartChoice {
  readonly part: string | null;
  /** How strongly the other parts show, from 0 to 1. */
  readonly others: number;
}

const TURNED_MS = 200;

const NO_CHOICE: PartChoice = { part: null, others: 0.25 };

/** A pinned layer stands in a group of its own, and some programs wrap all layers beside data for themselves. */
const LAYERS = ":scope > g:not(.pin-wrapper), :scope > .pin-wrapper > g, :scope > switch > g > g";

interface Layer {
  readonly group: SVGGElement;
  /** The opacity that the drawing gives the layer. */
  readonly opacity: string;
}

let layers = new Map<string, Layer>();
let choice = NO_CHOICE;
/** The choice that stood as the preferences were opened. */
let chosenBefore = NO_CHOICE;

/** This performer's file among the project's score files, when one of them is drawn for their part. */
export function resolveScoreFileFromIdentity(files: readonly string[]): string | undefined {
  return findPartFile(files, wishedParts());
}

/** Learns the parts of a drawing that has just been mounted, and what this device chose before. */
export function scanLayers(svg: Element): void {
  const groups = [...svg.querySelectorAll<SVGGElement>(LAYERS)];
  const marked = groups.filter((group) => group.getAttribute("inkscape:groupmode") === "layer");
  layers = new Map();
  for (const group of marked.length > 0 ? marked : groups) {
    const name = drawnNameOf(group);
    // A bracket is the sign of a cue.
    if (name && !name.includes("(")) layers.set(name, { group, opacity: group.style.opacity });
  }
  // A lone layer is the whole score.
  if (layers.size < 2) layers.clear();
  choice = storedChoice() ?? NO_CHOICE;
}

/** Shows all layers as they are drawn, for code that is about to change them. Answers how to go on. */
export function showAsDrawn(drawing: Element): () => void {
  if (drawing !== scoreDrawing()) return () => {};
  for (const { group, opacity } of layers.values()) group.style.opacity = opacity;
  return () => {
    scanLayers(drawing);
    applyIdentityPart();
    applyLayerFilter();
  };
}

/** Takes the part that goes with this performer's name, unless one was chosen by hand. */
export function applyIdentityPart(part?: string, { fit = false } = {}): void {
  if (storedChoice()) return;
  const found = findPart([...layers.keys()], part ? [part] : wishedParts());
  choice = { ...NO_CHOICE, part: found ?? null };
  // A performer who has zoomed the score before keeps that.
  if (found !== undefined && fit && !isZoomChosen()) zoomToPart({ persist: false });
}

export function applyLayerFilter(): void {
  const isFiltered = choice.part !== null && layers.has(choice.part);
  for (const [name, { group, opacity }] of layers) {
    const standsBack = isFiltered && name !== choice.part && !movesAll(group);
    group.style.opacity = standsBack ? String(Number(opacity || 1) * choice.others) : opacity;
  }
}

export const fitMyPart = (): void => zoomToPart({ persist: true });

/** Zooms to this device's part and what all go by. */
function zoomToPart({ persist }: { persist: boolean }): void {
  const layer = layers.get(choice.part ?? "")?.group;
  if (!layer) showNotice("This device shows all parts. Choose yours in the preferences first.");
  const drawing = layer?.ownerSVGElement?.getBoundingClientRect();
  if (!layer || !drawing) return;
  const vertical = geometry.scrollMode === "vertical";
  const window = vertical ? innerWidth : innerHeight;
  const bars = vertical ? { top: 0, bottom: 0 } : readBarInsets();
  const across = (box: DOMRect): Stretch => (vertical ? [box.left, box.right] : [box.top, box.bottom]);
  const placeOf = (group: Element) => across(group.getBoundingClientRect());
  const isDrawn = ([start, end]: Stretch) => end > start;
  const part = placeOf(layer);
  if (!isDrawn(part)) return;
  const forAll = Array.from(layers.values(), ({ group }) => (movesAll(group) ? [placeOf(group)] : []));
  const { zoom, pan } = fitPart({
    part,
    forAll: forAll.flat().filter(isDrawn),
    drawing: across(drawing),
    zoom: getZoom(),
    largest: clampZoom(Math.min(largestToSeeAhead(drawing), largestToRead(part))),
    window,
    room: [bars.top, window - bars.bottom],
  });
  setZoom(zoom, { pan, persist, quiet: !persist });
}

/** Seconds of music that a player needs before them. */
const AHEAD = 5;

/** The zoom at which so much is in sight of what comes. */
function largestToSeeAhead(drawing: DOMRect): number {
  const { scrollMode, scrollReversed, playheadOffsetRatio } = geometry;
  const [length, window] =
    scrollMode === "vertical" ? [drawing.height, innerHeight] : [drawing.width, innerWidth];
  const share = scrollReversed ? playheadOffsetRatio : 1 - playheadOffsetRatio;
  const pxPerSecond = length / getZoom() / (transport.duration / 1000 / transport.speedMultiplier);
  return (window * share) / pxPerSecond / AHEAD;
}

/** Share of a device's shorter side at which a staff is large enough, however slow the music is. */
const LARGE = 1 / 3;

const largestToRead = ([start, end]: Stretch): number =>
  (getZoom() * LARGE * Math.min(innerWidth, innerHeight)) / (end - start);

/** What a performer may choose among the preferences. */
export function buildLayerFilterSection(): HTMLElement {
  chosenBefore = choice;
  const scores = buildScoreFileField(project.currentProject ?? "");
  const score = scores ? row("My score", scores) : "";
  if (layers.size === 0) {
    const nothing = "This score has no parts. Parts are the layers of its drawing, one for each.";
    return element("div", {}, score || element("p", {}, nothing));
  }
  const part = element("select", { name: "part" }, new Option("All parts", ""));
  part.append(...Array.from(layers.keys(), (name) => new Option(name, name)));
  part.value = choice.part ?? "";
  const others = element("input", {
    type: "range",
    name: "otherParts",
    min: "0",
    max: "100",
    step: "5",
    value: String(choice.others * 100),
  });
  return element("div", {}, score, row("My part", part), row("How strongly the others show", others));
}

const row = (label: string, field: HTMLElement) =>
  element("label", { class: "pref-wide" }, element("span", {}, label), field);

/** Shows each choice at once in the score behind the dialog. */
export function wireLayerFilterUI(form: HTMLFormElement): void {
  form.addEventListener("input", (event) => {
    const changed = event.target instanceof Element ? event.target.getAttribute("name") : null;
    if (changed !== "part" && changed !== "otherParts") return;
    choice = chosenIn(form) ?? choice;
    applyLayerFilter();
  });
}

export function saveLayerFilterFromForm(form: HTMLFormElement, projectName: string): void {
  saveScoreFileFromForm(form, projectName);
  const chosen = chosenIn(form);
  // Left alone, a part goes on following the performer's name.
  const isNew = chosen?.part !== chosenBefore.part || chosen.others !== chosenBefore.others;
  if (chosen && isNew) storage.set(storageKey(projectName), JSON.stringify(chosen));
}

/** Takes a choice back: the preferences were closed without saving. */
export function takeBackLayerFilter(): void {
  choice = chosenBefore;
  applyLayerFilter();
}

function chosenIn(form: HTMLFormElement): PartChoice | null {
  const fields = new FormData(form);
  const part = fields.get("part");
  return part === null
    ? null
    : { part: String(part) || null, others: Number(fields.get("otherParts")) / 100 };
}

/** The parts that are wished for in the page's address, by the project for this performer, and by the performer's name. */
function wishedParts(): (string | null | undefined)[] {
  const given = readPreference(project.velmoraPrefs, "partsByClient");
  const name = identity.localClientName;
  return [
    new URLSearchParams(location.search).get("part"),
    new Map(Object.entries(given)).get(name ?? ""),
    name,
  ];
}

const storageKey = (name: string) => `velmora_part_${name}`;

function storedChoice(): PartChoice | null {
  const stored = storage.get(storageKey(project.currentProject ?? ""));
  return stored ? (JSON.parse(stored) as PartChoice) : null;
}

// By then, the score has found its place in the other window.
onTurned(() => runAfter(TURNED_MS, () => applyIdentityPart(undefined, { fit: true })));
onProject("drawn", () => {
  const drawing = scoreDrawing();
  if (!drawing) return;
  scanLayers(drawing);
  applyIdentityPart(undefined, { fit: true });
  applyLayerFilter();
});
publish({ fitMyPart });
