import { within01 } from "../../common/within01.ts";
import { velocityChannels } from "../control/paramBinding.ts";
import { publishSignal, restoreSignal } from "../control/publishSignal.ts";
import { publishState } from "../core/pageGlobals.ts";
import { onConnect, onMessage, send } from "../core/room.ts";
import { makeScope, type Scope } from "../core/scope.ts";
import { serverClock } from "../core/serverClock.ts";
import { storage } from "../core/storage.ts";
import { keepUnheard } from "../core/unheard.ts";
import { drawingScope, project } from "../state/project.ts";
import { type DragGesture, type PointerPlace, watchDrag } from "../ui/drag.ts";
import { DRAGGABLE, freeId, takeDragTokens } from "./dragToken.ts";
import { tellMoved } from "./movedElements.ts";
import { screenMatrix } from "./svgCoords.ts";
import { svgLocalMatrix } from "./worldCoords.ts";

/**
 * Elements with a `drag()` can be moved by any performer and stand at the same place on every screen. A named
 * one is also a signal source: its place drives parameters, and it fires the cues that it passes over.
 */
export interface DragEntry {
  readonly el: SVGGraphicsElement;
  /** What bears the displacement: the element, or a group around it and all that turns it. */
  carrier: SVGGraphicsElement;
  readonly uid: string;
  /** Displacement from where the element is drawn, in the coordinates of its parent. */
  dx: number;
  dy: number;
  /** What moves along, the element included, each with the transform it was drawn with. */
  readonly moved: Map<Element, string>;
  /** Ends with the drawing, or when the element has left it. */
  readonly scope: Scope;
  settling?: ReturnType<typeof setTimeout>;
}

export type DragPlace = { readonly x: number; readonly y: number };

const DRAWN_PLACE: DragPlace = { x: 0, y: 0 };
/** Time between two positions sent during a drag, in ms. */
const SEND_MS = 40;
/** The signal bus drops what comes sooner, and the place where a drag ends must reach it. */
const SETTLE_MS = 20;
/** How much is told of an old id, in characters. */
const LONGEST_TOLD = 80;

const registry = new Map<string, DragEntry>();
const carriers = new WeakMap<Element, SVGGraphicsElement>();
/** What this page has dragged, until the room has surely heard of that. */
const unheard = keepUnheard<DragEntry>();
/** The element under this performer's hand, which the room does not move meanwhile. */
let held: DragEntry | null = null;

/** Makes the drawing's `drag()` elements draggable for as long as it is mounted; what is so already stays as it is. */
export function preProcessDrag(root: Element): void {
  for (const { el, scope } of [...registry.values()]) if (!el.isConnected) scope.dispose();
  takeDragTokens(root);
  const known = new Set<Element>(Array.from(registry.values(), ({ el }) => el));
  const added = [...root.querySelectorAll(`[${DRAGGABLE}]`)].filter((element) => !known.has(element));
  if (added.length === 0) return;
  for (const element of added) if (element instanceof SVGGraphicsElement) register(element);
  placeAll(storedPlaces());
  // What follows a named element has a value from the start.
  for (const entry of registry.values()) if (entry.uid) restoreSignal("drag", entry.uid, signalPlace(entry));
  askRoom();
}

/** Puts every element back where it is drawn, and leaves it there. */
export function cleanupDrag(): void {
  for (const { scope } of [...registry.values()]) scope.dispose();
}

/** Lets a group that belongs to a draggable element, such as its notation, move along with it. */
export function addDragCompanion(host: Element, companion: Element): void {
  const entry = entryOf(host);
  if (!entry || (entry.carrier !== host && entry.carrier.contains(companion))) return;
  for (const element of entry.moved.keys()) if (!element.isConnected) entry.moved.delete(element);
  entry.moved.set(companion, companion.getAttribute("transform") ?? "");
  place(entry, entry.dx, entry.dy);
}

/**
 * Has an element dragged by a group around it. One that turns or grows does so in groups of its own: displaced inside
 * them, it would circle around the place where it is drawn.
 */
export function carryDragged(element: Element, carrier: SVGGraphicsElement): void {
  carriers.set(element, carrier);
  const entry = entryOf(element);
  if (!entry || entry.carrier === carrier) return;
  const { dx, dy } = entry;
  place(entry, 0, 0, true);
  entry.moved.delete(entry.carrier);
  entry.moved.set(carrier, carrier.getAttribute("transform") ?? "");
  entry.carrier = carrier;
  place(entry, dx, dy, true);
}

/** Lets an area that covers an element move it, too, or the group that it lies in, if that can be dragged. */
export function addDragHandle(host: Element, area: HTMLElement | SVGElement): void {
  const entry = entryOf(host.closest(`[${DRAGGABLE}]`));
  if (entry) makeHandle(entry, area);
}

/** For code that has moved an element otherwise than by its own handles. */
export function tellDragged(element: Element): void {
  const entry = entryOf(element);
  if (entry) sendPlace(entry);
}

/** Its file has given an element another id: all screens drag it by that from now on, and the room keeps its place by it. */
export function followDraggedId(element: Element): void {
  const [id, entry] = [...registry].find(([, { el }]) => el === element) ?? [];
  if (id === undefined || !entry || id === element.id) return;
  registry.delete(id);
  registry.set(element.id, entry);
  if (entry.dx || entry.dy) sendPlace(entry);
}

/** Has the room keep where elements stand by the ids that their file has now; it tells the beginnings of the old ones. */
export function keepPlacesFor(renames: readonly { readonly from: string; readonly to: string }[]): void {
  for (const { el, dx, dy } of registry.values()) {
    const written = el.getAttribute("data-velmora-diskid") ?? el.id;
    const renamed = renames.find(({ from }) => written.slice(0, LONGEST_TOLD) === from);
    if (!renamed || (dx === 0 && dy === 0)) continue;
    send("drag_position", { elementId: renamed.to, x: dx, y: dy, project: project.currentProject });
  }
}

/** Whether an element stands elsewhere than it is drawn. */
export function isAnythingDragged(): boolean {
  return [...registry.values()].some(({ dx, dy }) => dx !== 0 || dy !== 0);
}

/** How far an element stands from where it is drawn, in the coordinates of its parent. */
export function displacementOf(element: Element): DragPlace {
  const entry = entryOf(element);
  return entry ? { x: entry.dx, y: entry.dy } : DRAWN_PLACE;
}

/** What a drag has added to the element's own transform. */
export function ownDisplacementOf(element: Element): DragPlace {
  return entryOf(element)?.carrier === element ? displacementOf(element) : DRAWN_PLACE;
}

/** The transform with which an element is drawn, without what a drag has added. */
export function drawnTransformOf(element: Element): string {
  return entryOf(element)?.moved.get(element) ?? element.getAttribute("transform") ?? "";
}

/** Draws an element in another place. What a drag has added stays. */
export function drawWithTransform(element: Element, transform: string): void {
  const entry = [...registry.values()].find(({ moved }) => moved.has(element));
  if (!entry) {
    setTransform(element, transform);
    return;
  }
  entry.moved.set(element, transform);
  place(entry, entry.dx, entry.dy, true);
}

function entryOf(element: Element | null): DragEntry | undefined {
  return [...registry.values()].find(({ el }) => el === element);
}

/** Moves an element as another performer has moved it. */
export function handleDragSync(
  record: DragPlace & {
    elementId: string;
    project?: string | null | undefined;
    at?: number | null | undefined;
  },
): void {
  const entry = registry.get(record.elementId);
  if (!entry || entry === held || !isOpen(record.project)) return;
  if (!unheard.givesWay(entry, record.at)) return;
  // All screens tell where a shape with a new id stands.
  if (record.x === entry.dx && record.y === entry.dy) return;
  place(entry, record.x, record.y);
  tellSignals(entry);
  storePlaces();
}

/** The room's word on where everything stands; what it does not name is where it was drawn. */
export function handleDragPositionsResponse(message: {
  project: string;
  positions: Readonly<Record<string, DragPlace>>;
}): void {
  if (!isOpen(message.project)) return;
  const places = new Map(Object.entries(message.positions));
  placeAll(places);
  for (const entry of unheard.all()) sendPlace(entry);
  storePlaces(places);
}

export function handleDragPositionsReset(message: { project: string }): void {
  if (isOpen(message.project)) unheard.clear();
  handleDragPositionsResponse({ ...message, positions: {} });
}

function register(el: SVGGraphicsElement): void {
  if (!el.id || registry.has(el.id)) el.id = freeId(el.id || "drag-object", new Set(registry.keys()));
  const uid = el.getAttribute(DRAGGABLE) ?? "";
  const scope = drawingScope()?.child() ?? makeScope();
  const carrier = carriers.get(el) ?? el;
  const moved = new Map([[carrier, carrier.getAttribute("transform") ?? ""]]);
  const entry: DragEntry = { el, carrier, uid, dx: 0, dy: 0, moved, scope };
  registry.set(el.id, entry);
  scope.add(() => {
    place(entry, 0, 0);
    clearTimeout(entry.settling);
    for (const [id, each] of registry) if (each === entry) registry.delete(id);
    unheard.drop(entry);
    if (held === entry) held = null;
  });
  if (uid) el.setAttribute("data-velmora-uid", uid);
  makeHandle(entry, el);
}

function makeHandle(entry: DragEntry, area: SVGElement | HTMLElement): void {
  watchDrag(area, entry.scope, (press) => beginDrag(entry, press));
}

function beginDrag(entry: DragEntry, press: PointerPlace): DragGesture {
  const { dx, dy } = entry;
  const start = toParent(entry, press);
  let lastSent = 0;
  held = entry;
  return {
    move(pointer) {
      // Looked up each time, so that the element stays under the finger while the score scrolls on.
      const { x, y } = toParent(entry, pointer);
      place(entry, dx + x - start.x, dy + y - start.y);
      tellSignals(entry);
      const now = performance.now();
      if (now - lastSent < SEND_MS) return;
      lastSent = now;
      sendPlace(entry);
    },
    end() {
      held = null;
      sendPlace(entry);
      storePlaces();
    },
  };
}

function toParent({ carrier }: DragEntry, { clientX, clientY }: PointerPlace): DOMPoint {
  return new DOMPoint(clientX, clientY).matrixTransform(screenMatrix(carrier.parentElement)?.inverse());
}

function place(entry: DragEntry, dx: number, dy: number, isRestored = false): void {
  entry.dx = dx;
  entry.dy = dy;
  const move = dx || dy ? `translate(${dx}, ${dy})` : "";
  for (const [element, drawn] of entry.moved) {
    setTransform(element, `${move} ${drawn}`.trim());
    tellMoved({ element, isRestored });
  }
}

function setTransform(element: Element, transform: string): void {
  if (transform) element.setAttribute("transform", transform);
  else element.removeAttribute("transform");
}

function placeAll(places: ReadonlyMap<string, DragPlace>): void {
  for (const [id, entry] of registry) {
    if (entry === held || unheard.has(entry)) continue;
    const { x, y } = places.get(id) ?? DRAWN_PLACE;
    if (x === entry.dx && y === entry.dy) continue;
    place(entry, x, y, true);
    clearTimeout(entry.settling);
    if (entry.uid) restoreSignal("drag", entry.uid, signalPlace(entry));
  }
}

function tellSignals(entry: DragEntry): void {
  const { uid, dx, dy } = entry;
  if (!uid) return;
  const channels = signalPlace(entry);
  publishSignal("drag", uid, { ...channels, ...velocityChannels("drag", uid, entry, dx, dy) });
  clearTimeout(entry.settling);
  entry.settling = setTimeout(() => publishSignal("drag", uid, channels), SETTLE_MS);
}

/** 0.5 where the element is drawn; 0 and 1 lie a whole drawing's size away on either side. */
function signalPlace({ carrier, dx, dy }: DragEntry): DragPlace {
  const box = carrier.ownerSVGElement?.viewBox.baseVal;
  const parent = carrier.parentElement && svgLocalMatrix(carrier.parentElement);
  const { a, b, c, d } = parent ?? new DOMMatrix();
  const share = (moved: number, size: number | undefined) => within01(size ? (1 + moved / size) / 2 : 0.5);
  return { x: share(a * dx + c * dy, box?.width), y: share(b * dx + d * dy, box?.height) };
}

function sendPlace(entry: DragEntry): void {
  const { el, dx, dy } = entry;
  const at = serverClock.roughlyNow();
  const place = { elementId: el.id, x: dx, y: dy, project: project.currentProject, at };
  unheard.add(entry, send("drag_position", place), at);
}

function askRoom(): void {
  if (registry.size > 0 && project.currentProject) {
    send("drag_positions_request", { project: project.currentProject });
  }
}

const storageKey = () => `velmora_drag_${project.currentProject}`;

/** Keeps the places on this device while it plays without the room. What stands on a page that is not shown now stays. */
function storePlaces(known = storedPlaces()): void {
  const places = new Map(known);
  for (const [id, { dx, dy }] of registry) {
    if (dx || dy) places.set(id, { x: dx, y: dy });
    else places.delete(id);
  }
  storage.set(storageKey(), places.size > 0 ? JSON.stringify(Object.fromEntries(places)) : null);
}

function storedPlaces(): ReadonlyMap<string, DragPlace> {
  try {
    return new Map(
      Object.entries(JSON.parse(storage.get(storageKey()) ?? "{}") as Record<string, DragPlace>),
    );
  } catch {
    return new Map();
  }
}

function isOpen(name: string | null | undefined): boolean {
  return name === project.currentProject || name === null || name === undefined;
}

onMessage("drag_position", handleDragSync);
onMessage("drag_positions_response", handleDragPositionsResponse);
onMessage("drag_positions_reset", handleDragPositionsReset);
onConnect(askRoom);
publishState<{ _dragRegistry: ReadonlyMap<string, DragEntry> | undefined }>({
  _dragRegistry: { get: () => (registry.size > 0 ? registry : undefined) },
});
