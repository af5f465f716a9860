/*
 * Builds a pad on which handles are moved by fingers, by the room and by scripts. Moves from the
 * room and from scripts share one path, which respects mutes and then reports to the output;
 * fingers report to the output directly. What is set up here is tied to the scope, so the pad
 * leaves the page's list and its listeners when the scope ends.
 */
import { knownPlaces, notePlace, onRoomPlace, type RoomPlace } from "../../control/roomPlaces.ts";
import type { DoneBy } from "../../core/happening.ts";
import type { Scope } from "../../core/scope.ts";
import { createLauncher } from "../../presets/launcher/createLauncher.ts";
import { type HandlePlace, xyPads } from "../../presets/xyPads.ts";
import { authoredParent } from "../../score/authoredParent.ts";
import { drawnAs } from "../../score/drawnName.ts";
import { makeKnobs } from "./knobs.ts";
import { makeMovable } from "./movable.ts";
import { isHandleMuted, muteChanged, mutesCleared } from "./mutes.ts";
import { measureField } from "./padField.ts";
import { watchFingers } from "./padFingers.ts";
import { makePadHandle, type PadHandle } from "./padHandle.ts";
import { makePadOutput } from "./padOutput.ts";
import type { PadSettings } from "./padSettings.ts";

/** Makes drawn elements a pad, until the scope ends. */
export function buildPad(bounds: SVGGraphicsElement, settings: PadSettings, scope: Scope): void {
  const { uid, launcher } = settings;
  const ground = authoredParent(bounds);
  if (!(ground instanceof SVGGraphicsElement)) return;
  const field = measureField(bounds, ground);
  const handles = findHandles(bounds, settings, scope).map((drawn) => makePadHandle(drawn, field, scope));
  if (handles.length === 0) {
    console.warn("[controlXY] No valid touchpoints found");
    return;
  }
  const output = makePadOutput(settings, scope);

  /** Moves a handle from outside. Answers where it stands then; undefined where it stays, as a performer has muted it. */
  function move(handleId: string, place: HandlePlace, by: DoneBy): HandlePlace | undefined {
    // The sum tests the numbers together: one NaN or Infinity among them makes it not finite, and
    // a missing `p` counts as 0.
    const handle = handles.find(({ id }) => id === handleId);
    // A script may say anything.
    if (!handle || !Number.isFinite(place.x + place.y + (place.p ?? 0))) return undefined;
    if (isHandleMuted(uid, handleId)) {
      console.log(`[controlXY] Handle ${handleId} is muted, ignoring automation`);
      return undefined;
    }
    handle.putAt(place);
    output.moved(handle, by);
    return handle.place();
  }

  for (const handle of handles) {
    markHandle(uid, handle, scope);
    // A place that the room already knows is set directly and not through `move`, so a muted
    // handle takes it too.
    const place = knownPlaces("xy", uid).find(({ handleId }) => handleId === handle.id);
    const at = place && readPlace(place);
    if (at) handle.putAt(at);
    // Its followers have a value from the start.
    output.moved(handle, "nobody");
  }
  // Places told by the room are applied but not noted again here; `setPosition` is what notes
  // them.
  const leave = onRoomPlace((told, by) => {
    const at = told.kind === "xy" && told.uid === uid ? readPlace(told) : null;
    if (at && told.handleId) move(told.handleId, at, by);
  });
  scope.add(leave);

  watchFingers({ uid, bounds, field, handles, moved: (handle) => output.moved(handle, "here") }, scope);
  watchMutes(uid, handles, scope);
  if (launcher) createLauncher({ uid, bounds, ...launcher }, scope);

  const setPosition = (id: string, x: number, y: number, p?: number) => {
    // `p` is left out when it is not given, rather than passed on as undefined. A muted or unknown
    // handle gives no place, and then nothing is noted.
    const place = move(id, p === undefined ? { x, y } : { x, y, p }, "everybody");
    // The room hears of presets by a message of their own.
    if (place) notePlace({ kind: "xy", uid, handleId: id, ...place });
  };
  const entry = {
    uid,
    handles: handles.map(({ id }) => id),
    setPosition,
    // `place` is taken off its handle and called on its own, so it must work without `this`.
    captureState: () => Object.fromEntries(handles.map(({ id, place }) => [id, place()])),
    // Going through `setPosition` checks handles one by one: a preset that names a muted or
    // unknown handle still moves the others.
    applyPositions(places: Readonly<Record<string, HandlePlace>>) {
      for (const [id, { x, y, p }] of Object.entries(places)) setPosition(id, x, y, p);
    },
    getBounds: () => field.bounds,
  };
  xyPads[uid] = entry;
  // Another pad may have taken the same uid in the meantime; comparing the entry keeps this one's
  // end from removing it.
  scope.add(() => {
    if (xyPads[uid] === entry) delete xyPads[uid];
  });
  console.log(`[controlXY] Initialized pad "${uid}" with ${handles.length} handle(s)`);
}

function findHandles(bounds: Element, settings: PadSettings, scope: Scope) {
  const find = (id: string) => elementWithin(bounds, id);
  // Made once for the whole pad, so the handles get their knobs from the same maker.
  const knobOf = makeKnobs(find, scope);
  // A handle whose element is missing or cannot be made movable is dropped, and the pad is built
  // with the rest.
  return settings.handles.flatMap(({ id, knob }) => {
    const element = find(id);
    if (!element) console.warn("[controlXY] touchpt element not found: ", id);
    const touch = element && makeMovable(element, scope);
    return touch ? [{ id, touch, knob: knobOf(knob), hasLabel: settings.hasLabels }] : [];
  });
}

/** Finds an element in the same drawing: others on the page may have the same ids. */
export function elementWithin(near: Element, id: string): SVGGraphicsElement | null {
  const drawing = near.closest("svg");
  // Escaping lets ids that are no plain CSS names, such as `1a`, be searched for. When no element
  // has the id, the drawn name is tried.
  const found = id ? (drawing?.querySelector(`#${CSS.escape(id)}`) ?? drawnAs(drawing, id)) : null;
  return found instanceof SVGGraphicsElement ? found : null;
}

function markHandle(uid: string, { id, touch, knob, label }: PadHandle, scope: Scope): void {
  const { element, paper } = touch;
  element.classList.add("controlxy-handle");
  Object.assign(element.dataset, { controlxyUid: uid, controlxyHandle: id });
  scope.add(() => element.classList.remove("controlxy-handle", "controlxy-handle--muted"));
  // Over what it moves on, and what turns it over both.
  paper.append(element, ...(label ? [label] : []));
  if (!knob) return;
  const { movable } = knob;
  movable.element.classList.add("controlxy-rotation-handle");
  Object.assign(movable.element.dataset, { controlxyUid: uid, controlxyTouchpt: id });
  movable.paper.append(movable.element);
}

function watchMutes(uid: string, handles: readonly PadHandle[], scope: Scope): void {
  const show = () => {
    for (const { id, touch } of handles)
      touch.element.classList.toggle("controlxy-handle--muted", isHandleMuted(uid, id));
  };
  // Shown once at the start, as a handle may have been muted before this pad was built.
  show();
  for (const event of [muteChanged, mutesCleared]) scope.add(event.on(show));
}

function readPlace({ x, y, p }: RoomPlace): HandlePlace | null {
  // Compared with undefined because 0 is a valid coordinate.
  if (x === undefined || y === undefined) return null;
  return typeof p === "number" ? { x, y, p } : { x, y };
}
