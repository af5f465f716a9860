import { watchFrame, watchLayout } from "../../core/frame.ts";
import { makePageEvent } from "../../core/windowEvents.ts";
import { forgetPlace } from "../../engine/cuePlaces.ts";
import { forgetExtent, notedExtent, noteExtent, writtenExtent } from "../../engine/cueRegion.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { onMeasuring, onScanned } from "../../engine/scanHooks.ts";
import { isVoiceOf } from "../../engine/sounds.ts";
import type { CueAst } from "../../parser/ast.ts";
import { CUE_KINDS, type CueType } from "../../parser/kinds/cueKinds.ts";
import { authoredParent } from "../../score/authoredParent.ts";
import { isRendered } from "../../score/isRendered.ts";
import { onMoved } from "../../score/movedElements.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { cueState } from "../../state/cueState.ts";
import { geometry } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { soundStateOf } from "../soundState.ts";
import { voiceEvent } from "../voices/voices.ts";
import { watchExtentDrag } from "./extentDrag.ts";
import {
  bakedLine,
  bakeExtentLine,
  drawExtentLine,
  type ExtentLine,
  moveEnd,
  moveStart,
  type ParentPlace,
  placeInParent,
} from "./extentLine.ts";

/** `extent:200` widens the region in which a cue sounds, and a line on the score shows how far. */
interface CueExtent {
  readonly type: CueType;
  readonly uid: string;
  /** Keys of the cue's voices that sound: meanwhile the dashes move. */
  readonly sounding: Set<string>;
  /** Null as long as its element has not been seen. */
  drawn: ExtentLine | null;
}

const extents = new Map<Element, CueExtent>();

interface FoundExtent {
  readonly cue: CueAst;
  readonly extent: number;
  readonly place: LinePlace;
}

/** Null without an extent, in a hidden layer, and where nobody can tell, as behind the start screen. */
type LinePlace = ParentPlace | "hidden" | null;

/** By element, between the start of a scan and its end. */
let found = new Map<Element, FoundExtent>();

onMeasuring((cues) => {
  found = new Map();
  for (const { element, cue } of cues) {
    // Of several cues on an element, the one that names an extent counts.
    if (!CUE_KINDS[cue.type].media || found.get(element)?.extent) continue;
    // An audio object has its extent from its performer, and shows it itself.
    if (element.hasAttribute("data-audio-object-id")) continue;
    // On a vertical score the element alone is the region.
    const extent = geometry.scrollMode === "vertical" ? 0 : writtenExtent(cue);
    found.set(element, { cue, extent, place: extent > 0 ? findPlace(element) : null });
  }
});

onScanned(() => {
  for (const [element, { cue, extent, place }] of found) {
    setExtent(element, extent);
    if (extent > 0)
      extents.set(element, { type: cue.type, uid: cueUid(cue, element), sounding: new Set(), drawn: null });
    showLine(element, place);
    scopeOf(element).add(() => {
      removeLine(element);
      forgetExtent(element);
    });
  }
  found = new Map();
});

function removeDslExtent(element: Element): void {
  setExtent(element, 0);
  removeLine(element);
}

/** The extent line as it can stand in the score file; null without a line, or without an id to tell it by. */
export function getDslExtentMarkup(element: Element): string | null {
  const line = extents.get(element)?.drawn;
  return line && element.id ? bakeExtentLine(line, element.id) : null;
}

function findPlace(element: Element): LinePlace {
  if (isRendered(element)) return placeInParent(element);
  const parent = authoredParent(element);
  // The line comes with its layer, also where that is shown by a script or a style for wide windows.
  return parent && isRendered(parent) ? "hidden" : null;
}

function showLine(element: Element, place: LinePlace): void {
  const extent = extents.get(element);
  if (!extent || !place) return;
  if (place === "hidden") {
    (extent.drawn?.group ?? bakedLine(element))?.style.setProperty("display", "none");
    return;
  }
  extent.drawn ??= drawLine(element, place, extent.type);
  extent.drawn.group.style.display = "";
  moveStart(extent.drawn, place);
  moveEnd(extent.drawn, place.left + (notedExtent(element) ?? 0));
}

function drawLine(element: Element, place: ParentPlace, type: CueType): ExtentLine {
  const line = drawExtentLine(element, place, { type, color: soundStateOf(element).color });
  watchExtentDrag(line.handle, element, {
    move: (to) => reach(element, to),
    end: (to) => settle(element, to),
  });
  return line;
}

function removeLine(element: Element): void {
  extents.get(element)?.drawn?.group.remove();
  extents.delete(element);
}

/** Sets how wide the region is, in units of the element's parent, also for what draws an extent of its own. */
function setExtent(element: Element, extent: number): void {
  const before = notedExtent(element);
  const hasChanged = before !== undefined && before !== extent;
  noteExtent(element, extent);
  if (hasChanged) for (const entry of cueState.cues) if (entry.element === element) forgetPlace(entry);
}

function reach(element: Element, extent: number): void {
  setExtent(element, extent);
  showLine(element, findPlace(element));
}

/** A performer has dragged the end of a region; null for one that ends with its element again. */
export const extentSettled = makePageEvent<{ readonly element: Element; readonly extent: number | null }>(
  "velmora:dsl-extent-changed",
);

/** The cue editor writes the new extent into the cue's text, or the line into the score file. */
function settle(element: Element, extent: number | null): void {
  if (extent === null) removeDslExtent(element);
  else reach(element, extent);
  extentSettled.tell({ element, extent });
}

/** Elements that have been carried elsewhere, hidden or shown: their lines follow with the next frame. */
const carried = new Set<Element>();

onMoved(({ element }) => {
  for (const host of extents.keys()) if (element.contains(host)) carried.add(host);
});

watchLayout(() => {
  if (carried.size === 0) return undefined;
  const places = Array.from(carried, (element) => [element, findPlace(element)] as const);
  carried.clear();
  return () => {
    for (const [element, place] of places) showLine(element, place);
  };
});

/** Units that the dashes move in a second. */
const DASH_SPEED = 30;
/** The dash patterns repeat after 6, 8 or 10 units, and all of them after this many. */
const DASH_PERIOD = 120;
let dashOffset = 0;

watchFrame("styles", ({ dt }) => {
  dashOffset = (dashOffset - Math.sign(transport.speedMultiplier) * DASH_SPEED * dt) % DASH_PERIOD;
  for (const { sounding, drawn } of extents.values())
    if (sounding.size > 0 && drawn)
      drawn.line.setAttribute("stroke-dashoffset", (dashOffset * drawn.unit).toFixed(2));
});

voiceEvent.on(({ uid, state }) => {
  if (!uid) return;
  for (const extent of extents.values()) {
    if (!extent.uid || !isVoiceOf(uid, extent.uid)) continue;
    if (state === "play") extent.sounding.add(uid);
    else if (extent.sounding.delete(uid) && extent.sounding.size === 0)
      extent.drawn?.line.setAttribute("stroke-dashoffset", "0");
  }
});
