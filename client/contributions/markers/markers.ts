import { scoreTimeAt } from "../../../common/scoreTime.ts";
import { publish } from "../../core/pageGlobals.ts";
import type { Scope } from "../../core/scope.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { playheadIsPast } from "../../score/worldCoords.ts";
import { cueState } from "../../state/cueState.ts";
import { geometry } from "../../state/geometry.ts";
import { pageView } from "../../state/pageView.ts";
import { transport } from "../../state/transport.ts";
import { scoreSpan } from "../../transport/jumps/relocate.ts";
import { type NavPoint, setMarkerPoints } from "../../transport/jumps/transportNav.ts";
import { applyMarkerColor, DEFAULT_MARKER_COLOR } from "../../ui/colors.ts";
import { followDrag, type PointerPlace } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { keepPresses } from "../../ui/ownPresses.ts";
import { tellSwitched } from "../../ui/switches.ts";
import { type Annotation, annotations, type Marker } from "../annotations.ts";
import { drawItems } from "../drawItems.ts";
import { ofHandyUnits } from "../handyUnit.ts";
import { ulidLike } from "../lists/ownAuthor.ts";
import { inLetterUnits, inWorldUnits, scoreLayer } from "../scoreLayer.ts";
import { readScoreGrid } from "../scorePoints.ts";
import { areContributionsShown } from "../showContributions.ts";
import { openMarkerEditor } from "./markerEditor.ts";
import { type TimedPause, timeText } from "./markerTime.ts";

const FONT_SIZE = 14;
/** World units: from the score's edge to a label, and what is left of the score below it. */
const labelRoom = (): number => ofHandyUnits(30);

let markersVisible = true;

drawItems(isMarker, makeMarkerEl);

/** Adds a marker at the playhead. */
export function dropMarker({ shared = true }: { readonly shared?: boolean } = {}): Marker | undefined {
  const { playheadX } = transport;
  if (!Number.isFinite(playheadX)) {
    console.warn("[marker] Cannot drop marker: invalid playhead position");
    return undefined;
  }
  const now = Date.now();
  const marker: Marker = {
    id: ulidLike(),
    kind: "marker",
    text: "m",
    scope: shared ? "shared" : "local",
    createdAt: now,
    updatedAt: now,
    anchor: { mode: "scroll" },
    placement: { space: "score", x: playheadX, y: 0 },
    vertical: true,
    color: DEFAULT_MARKER_COLOR,
    fontSize: FONT_SIZE,
    labelY: labelRoom(),
  };
  annotations.batch(() => annotations.put(marker));
  console.log("[marker] Dropped at", playheadX, marker.scope);
  return marker;
}

/** A performer sets a marker, and is told where it is when it cannot be seen. */
export function dropMarkerByHand(): void {
  if (!dropMarker()) return;
  if (pageView.pageState.mode === "page") showNotice("The marker stands in the score, behind this page.");
  else if (!markersVisible || !areContributionsShown())
    showNotice("The marker is there. Markers are hidden on this screen.");
}

/** Shows or hides all markers on this screen; the answer says whether they show. */
export function toggleMarkersVisibility(forceState?: boolean): boolean {
  markersVisible = typeof forceState === "boolean" ? forceState : !markersVisible;
  scoreLayer.classList.toggle("hides-markers", !markersVisible);
  tellSwitched();
  return markersVisible;
}

export const getMarkersVisible = (): boolean => markersVisible;

export function getMarkers(): Marker[] {
  return annotations.items().filter(isMarker);
}

/** The leftmost marker of that name. */
function findMarkerByName(name: string): Marker | null {
  const named = byPosition(getMarkers().filter(({ text }) => name !== "" && text === name));
  const [first = null] = named;
  if (first && named.length > 1) {
    console.warn(`[marker] Multiple markers named "${name}" — using leftmost (x=${first.placement.x})`);
  }
  return first;
}

function getSortedMarkerNavPoints(): NavPoint[] {
  return byPosition(getMarkers().filter(({ placement }) => Number.isFinite(placement?.x))).map(
    ({ id, text, placement: { x } }) => ({ name: text || "m", x, source: "marker", id }),
  );
}

function isMarker(item: Annotation): item is Marker {
  return item.kind === "marker";
}

function byPosition(markers: readonly Marker[]): Marker[] {
  return [...markers].sort((one, other) => (one.placement?.x ?? 0) - (other.placement?.x ?? 0));
}

/** A label on its line. Only the label takes presses. */
function makeMarkerEl(marker: Marker, scope: Scope): HTMLElement {
  const { id, text, vertical, fontSize, color } = marker;
  const label = element("div", { class: "vlm-marker-label" }, text || "m");
  label.style.fontSize = inLetterUnits(fontSize || FONT_SIZE);
  const made = element("div", { class: "vlm-marker", "data-id": id });
  made.append(element("div", { class: "vlm-marker-line" }), label);
  made.classList.toggle("vlm-marker--vertical", vertical ?? false);
  made.classList.toggle("vlm-marker--shared", marker.scope === "shared");
  applyMarkerColor(made, color ?? DEFAULT_MARKER_COLOR);
  place(made, marker.placement.x, marker.labelY);

  keepPresses(label, scope, "drag");
  label.addEventListener("pointerenter", () => {
    label.title = tooltipOf(annotations.get(id) ?? marker);
  });
  label.addEventListener("pointerdown", (press) => {
    if (press.button !== 0) return;
    press.stopPropagation();
    followDrag(press, scope.child(), (from) => drag(made, id, from));
  });
  label.addEventListener("click", (event) => {
    event.stopPropagation();
    const now = annotations.get(id);
    if (now && isMarker(now)) openMarkerEditor(now, event);
  });
  return made;
}

function place(made: HTMLElement, x: number, labelY = labelRoom()): void {
  made.style.setProperty("--along", String(x));
  made.style.setProperty("--across", inWorldUnits(labelY));
}

/** Along the score the marker moves, and across it its label. */
function drag(made: HTMLElement, id: string, press: PointerPlace) {
  const letGo = annotations.hold([id]);
  const start = annotations.get(id);
  const from = readScoreGrid()?.worldAt(press);
  const isDown = geometry.scrollMode === "vertical";
  const label = made.querySelector(".vlm-marker-label");
  let now: { readonly x: number; readonly labelY: number } | null = null;
  label?.classList.add("dragging");
  return {
    move(pointer: PointerPlace): void {
      const grid = readScoreGrid();
      if (!grid || !from || !start || !isMarker(start)) return;
      const to = grid.worldAt(pointer);
      const [dx, dy] = [to.x - from.x, to.y - from.y];
      const [along, across] = isDown ? [dy, dx] : [dx, dy];
      const breadth = isDown ? scoreLayer.offsetWidth : scoreLayer.offsetHeight;
      const lowest = Math.max(0, breadth - labelRoom());
      now = {
        x: Math.max(0, start.placement.x + along),
        labelY: Math.max(0, Math.min((start.labelY ?? labelRoom()) + across, lowest)),
      };
      place(made, now.x, now.labelY);
    },
    end(isCancelled: boolean): void {
      letGo();
      label?.classList.remove("dragging");
      const marker = annotations.get(id);
      if (!now || !marker || !isMarker(marker)) return;
      const { x, labelY } = now;
      if (isCancelled) place(made, marker.placement.x, marker.labelY);
      else {
        const placement = { ...marker.placement, x };
        annotations.batch(() => annotations.change(id, { placement, labelY }));
      }
    },
  };
}

function tooltipOf(item: Annotation): string {
  const name = `${item.text || "Marker"} (${item.scope})`;
  if (!isMarker(item)) return name;
  const { x } = item.placement;
  const isBefore = (other: number) => playheadIsPast(other, x, geometry.scrollReversed);
  const time = timeText(scoreTimeAt(x, scoreSpan()), [...pausesOfScore(), ...pausesOfMarkers()], isBefore);
  return time ? `${name}\n${time}` : name;
}

function pausesOfScore(): TimedPause[] {
  return cueState.cues.flatMap(({ ast, element: its, homeWorldX: x }) =>
    ast.type === "cuePause" && x !== null ? [{ x, dur: ast.dur ?? 0, uid: cueUid(ast, its) }] : [],
  );
}

function pausesOfMarkers(): TimedPause[] {
  return getMarkers().flatMap(({ pause, placement }) =>
    pause?.enabled ? [{ x: placement.x, dur: Number(pause.dur) || 0 }] : [],
  );
}

/** Once, at the start of the page. */
export function initMarkers(): void {
  toggleMarkersVisibility(true);
  setMarkerPoints(getSortedMarkerNavPoints);
}

publish({ dropMarker, toggleMarkersVisibility, findMarkerByName, getSortedMarkerNavPoints });
