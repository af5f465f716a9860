import { DEFAULT_PREFERENCES } from "../../common/preferences/preferences.ts";
import { publish } from "../core/pageGlobals.ts";
import { makeScope } from "../core/scope.ts";
import { storage } from "../core/storage.ts";
import { geometry } from "../state/geometry.ts";
import { onPreference } from "../state/preferences.ts";
import { project } from "../state/project.ts";
import { onProject } from "../state/projectLife.ts";
import { type PointerPlace, watchDrag } from "../ui/drag.ts";
import { element } from "../ui/element.ts";
import { onTurned, usualPlayheadPlace } from "./heldUpright.ts";
import { placeScore } from "./placeScore.ts";

/**
 * Where the playhead line stands in this window. The project suggests a place; a performer who drags the line's
 * handle has a place of their own on that device.
 */
const LEAST = 0.1;
const MOST = 0.9;
const KEY_STEP = 0.01;
/** How long the handle stays once the playhead was switched on, in ms. */
const HANDLE_MS = 6000;

let handle: HTMLElement | null = null;
let hideTimer: ReturnType<typeof setTimeout> | undefined;

/** Gives the playhead its handle; once, at the start of the page. */
export function initPlayheadOffset(): void {
  const line = document.getElementById("playhead");
  if (!line || handle) return;
  handle = element("div", {
    id: "playhead-handle",
    role: "slider",
    tabindex: "-1",
    title: "Drag to move the playhead on this screen",
    "aria-label": "Place of the playhead in the window, in percent",
    "aria-valuemin": String(LEAST * 100),
    "aria-valuemax": String(MOST * 100),
  });
  watchDrag(handle, makeScope(), () => ({ move: followHand, end: keepForDevice }));
  handle.addEventListener("keydown", moveByKey);
  line.append(handle);
  setPlayheadOffset(geometry.playheadOffsetRatio);
}

/** Moves the line, and the score with it: the same music stays under the playhead. */
function setPlayheadOffset(ratio: number): void {
  if (!Number.isFinite(ratio)) return;
  geometry.playheadOffsetRatio = Math.min(MOST, Math.max(LEAST, ratio));
  handle?.setAttribute("aria-valuenow", String(Math.round(geometry.playheadOffsetRatio * 100)));
  applyPlayzonePosition();
  placeScore();
}

/**
 * Where the line stands along the scroll axis, in px from the container's edge; null without either. Elements
 * are compared with it by their boxes, measured from the same edge.
 */
function getPlayheadX(): number | null {
  const line = document.getElementById("playhead")?.getBoundingClientRect();
  const container = geometry.scoreContainer?.getBoundingClientRect();
  if (!line || !container) return null;
  return geometry.scrollMode === "vertical" ? line.top - container.top : line.left - container.left;
}

/** The style sheet puts the playzone there, along whichever axis the score scrolls. */
function applyPlayzonePosition(): void {
  document
    .getElementById("playzone")
    ?.style.setProperty("--playhead-place", `${geometry.playheadOffsetRatio * 100}%`);
}

export function showPlayheadHandle(): void {
  if (!handle) return;
  handle.classList.add("visible");
  handle.tabIndex = 0;
  clearTimeout(hideTimer);
  hideTimer = setTimeout(hidePlayheadHandle, HANDLE_MS);
}

export function hidePlayheadHandle(): void {
  clearTimeout(hideTimer);
  if (!handle) return;
  handle.classList.remove("visible");
  handle.tabIndex = -1;
}

function followHand({ clientX, clientY }: PointerPlace): void {
  const vertical = geometry.scrollMode === "vertical";
  setPlayheadOffset(vertical ? clientY / innerHeight : clientX / innerWidth);
  showPlayheadHandle();
}

function moveByKey(event: KeyboardEvent): void {
  const step = { ArrowLeft: -KEY_STEP, ArrowUp: -KEY_STEP, ArrowRight: KEY_STEP, ArrowDown: KEY_STEP }[
    event.key
  ];
  if (!step) return;
  event.preventDefault();
  event.stopPropagation();
  setPlayheadOffset(geometry.playheadOffsetRatio + step);
  keepForDevice();
  showPlayheadHandle();
}

const storageKey = () => `velmora_playheadOffset_${project.currentProject ?? ""}`;

function keepForDevice(): void {
  storage.set(storageKey(), String(geometry.playheadOffsetRatio));
}

/** The performer who changes the project's place wants to see it, also with a place of their own until now. */
export function adoptProjectOffset(ratio: number): void {
  storage.set(storageKey(), null);
  setPlayheadOffset(ratio);
}

/** In percent of the window, as the project wants it. */
let wished = DEFAULT_PREFERENCES.playheadOffset;

function takePlace(): void {
  const own = Number.parseFloat(storage.get(storageKey()) ?? "");
  const isUsual = wished === DEFAULT_PREFERENCES.playheadOffset;
  setPlayheadOffset(Number.isFinite(own) ? own : isUsual ? usualPlayheadPlace() : wished / 100);
}

onPreference("playheadOffset", (percent) => {
  wished = percent;
  takePlace();
});
// Only the drawing says in which direction it runs.
onProject("drawn", takePlace);
onTurned(takePlace);
publish({ setPlayheadOffset, getPlayheadX });
