import { watchFrame, watchLayout } from "../../core/frame.ts";
import { makePageEvent } from "../../core/windowEvents.ts";
import { forgetPlace } from "../../engine/cuePlaces.ts";
import { forgetExtent, notedExtent, noteExtent, writtenExtent } from "../../engine/cueRegion.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { onMeasuring, onScanned } from "../../engine/scanHooks.ts";
import { isVoiceOf } from "../../engine/sounds.ts";
import type { CueAst } from "../../parser/ast.ts";
import { CUE_KINDS } from "../../parser/kinds/cueKinds.ts";
import { onMoved } from "../../score/movedElements.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { cueState } from "../../state/cueState.ts";
import { geometry } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { soundStateOf } from "../soundState.ts";
import { voiceEvent } from "../voices/voices.ts";
import { watchExtentDrag } from "./extentDrag.ts";
import {
  bakeExtentLine,
  drawExtentLine,
  type ExtentLine,
  moveEnd,
  moveStart,
  type ParentPlace,
  placeInParent,
} from "./extentLine.ts";

/** `extent:200` widens the region in which a cue sounds, and a line on the score shows how far. */
interface ShownExtent extends ExtentLine {
  readonly uid: string;
  /** Keys of the cue's voices that sound: meanwhile the dashes move. */
  readonly sounding: Set<string>;
}

const shown = new Map<Element, ShownExtent>();

interface FoundExtent {
  readonly cue: CueAst;
  readonly extent: number;
  /** Null when there is nothing to show, or nowhere. */
  readonly place: ParentPlace | null;
}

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
    found.set(element, { cue, extent, place: extent > 0 ? placeInParent(element) : null });
  }
});

onScanned(() => {
  for (const [element, { cue, extent, place }] of found) {
    setExtent(element, extent);
    if (place) showLine(element, cue, place);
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
  const line = shown.get(element);
  return line && element.id ? bakeExtentLine(line, element.id) : null;
}

function showLine(element: Element, cue: CueAst, place: ParentPlace): void {
  const { color } = soundStateOf(element);
  const line = {
    ...drawExtentLine(element, place, { type: cue.type, color }),
    uid: cueUid(cue, element),
    sounding: new Set<string>(),
  };
  shown.set(element, line);
  watchExtentDrag(line.handle, element, {
    move: (to) => reach(element, to),
    end: (to) => settle(element, to),
  });
  moveEnd(line, place.left + (notedExtent(element) ?? 0));
}

function removeLine(element: Element): void {
  shown.get(element)?.group.remove();
  shown.delete(element);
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
  const [line, place] = [shown.get(element), placeInParent(element)];
  if (line && place) moveEnd(line, place.left + extent);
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

/** Elements that have been carried elsewhere, whose lines follow with the next frame. */
const carried = new Set<Element>();

onMoved(({ element }) => {
  for (const host of shown.keys()) if (element.contains(host)) carried.add(host);
});

watchLayout(() => {
  if (carried.size === 0) return undefined;
  const places = Array.from(carried, (element) => ({ element, place: placeInParent(element) }));
  carried.clear();
  return () => {
    for (const { element, place } of places) {
      const line = shown.get(element);
      if (!line || !place) continue;
      moveStart(line, place);
      moveEnd(line, place.left + (notedExtent(element) ?? 0));
    }
  };
});

/** Units that the dashes move in a second. */
const DASH_SPEED = 30;
/** The dash patterns repeat after 6, 8 or 10 units, and all of them after this many. */
const DASH_PERIOD = 120;
let dashOffset = 0;

watchFrame("styles", ({ dt }) => {
  dashOffset = (dashOffset - Math.sign(transport.speedMultiplier) * DASH_SPEED * dt) % DASH_PERIOD;
  for (const { sounding, line, unit } of shown.values())
    if (sounding.size > 0) line.setAttribute("stroke-dashoffset", (dashOffset * unit).toFixed(2));
});

voiceEvent.on(({ uid, state }) => {
  if (!uid) return;
  for (const extent of shown.values()) {
    if (!extent.uid || !isVoiceOf(uid, extent.uid)) continue;
    if (state === "play") extent.sounding.add(uid);
    else if (extent.sounding.delete(uid) && extent.sounding.size === 0)
      extent.line.setAttribute("stroke-dashoffset", "0");
  }
});
