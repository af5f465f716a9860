import { publish } from "../core/pageGlobals.ts";
import { storage } from "../core/storage.ts";
import { makePageEvent } from "../core/windowEvents.ts";
import { geometry } from "../state/geometry.ts";
import { project } from "../state/project.ts";
import { onProject } from "../state/projectLife.ts";
import { element } from "../ui/element.ts";
import { sizeDrawing } from "./mountScore.ts";
import { placeScore } from "./placeScore.ts";

/** How large this performer reads the score, on this screen alone. 1 fits the window. */
export const ZOOM_MIN = 0.25;
export const ZOOM_MAX = 8;
const STEP = 1.25;
const READOUT_MS = 900;

export interface ZoomOptions {
  /** Pixels across the scroll axis; 0 is centred. Left out, the pan stays. */
  readonly pan?: number;
  /** False while a gesture is under way, which stores its result once, and for what no performer has chosen. */
  readonly persist?: boolean;
  /** True shows no readout. */
  readonly quiet?: boolean;
}

export const getZoom = (): number => geometry.scoreZoom;
export const getPan = (): number => geometry.scoreZoomPan;

/** Whether this performer has zoomed the open project, and not only the page for them. */
export const isZoomChosen = (): boolean => storage.get(storageKey()) !== null;

export function setZoom(
  factor: number,
  { pan = getPan(), persist = true, quiet = false }: ZoomOptions = {},
): void {
  if (!Number.isFinite(factor) || !Number.isFinite(pan)) return;
  show(clampZoom(factor), pan);
  if (persist) store();
  if (!quiet) showReadout();
}

export function clampZoom(factor: number): number {
  return Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, factor));
}

export function nudgePan(px: number): void {
  if (Number.isFinite(px)) show(getZoom(), getPan() + px);
}

export const zoomIn = (): void => zoomBy(STEP);
export const zoomOut = (): void => zoomBy(1 / STEP);

/** What is in the middle of the screen stays there. */
function zoomBy(step: number): void {
  const zoom = clampZoom(getZoom() * step);
  setZoom(zoom, { pan: (getPan() * zoom) / getZoom() });
}

export function resetZoom(): void {
  setZoom(1, { pan: 0 });
}

/** Goes back to how this device last showed the open project. */
export function initScoreZoom(): void {
  const [zoom, pan] = (storage.get(storageKey()) ?? "").split(" ").map(Number);
  setZoom(zoom || 1, { pan: pan || 0, persist: false, quiet: true });
}

export const zoomChanged = makePageEvent("velmora:zoom-changed");

function show(zoom: number, pan: number): void {
  const resized = zoom !== geometry.scoreZoom;
  geometry.scoreZoom = zoom;
  geometry.scoreZoomPan = pan;
  if (resized) sizeDrawing();
  placeScore({ resized });
  zoomChanged.tell();
}

function store(): void {
  const isFitted = getZoom() === 1 && getPan() === 0;
  storage.set(storageKey(), isFitted ? null : `${getZoom()} ${getPan()}`);
}

const storageKey = () => `velmora_zoom_${project.currentProject ?? ""}`;

const readout = element("output", { id: "zoom-readout", class: "dark-panel" });
let readoutTimer: ReturnType<typeof setTimeout> | undefined;

function showReadout(): void {
  if (!readout.isConnected) document.body.append(readout);
  readout.textContent = `${Math.round(getZoom() * 100)} %`;
  readout.classList.add("visible");
  clearTimeout(readoutTimer);
  readoutTimer = setTimeout(() => readout.classList.remove("visible"), READOUT_MS);
}

onProject("opening", initScoreZoom);
publish({
  scoreZoomAPI: { getZoom, setZoom, getPan, nudgePan, zoomIn, zoomOut, resetZoom, ZOOM_MIN, ZOOM_MAX },
});
