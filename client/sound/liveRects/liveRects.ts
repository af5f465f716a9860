import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { fineUnitOf } from "../../score/fineUnit.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { drawingScope } from "../../state/project.ts";
import { type DragGesture, type PointerPlace, watchDrag } from "../../ui/drag.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { nextSoundColor } from "../nextSoundColor.ts";
import { onPanic } from "../panic.ts";
import { soundStateOf } from "../soundState.ts";
import { gripOf, type LiveBox, type LiveEdge, stretch } from "./liveBox.ts";

/**
 * Places in the drawing for sounds that fire without an element of the score, as from the live console. Performers
 * can move and stretch them, and what is drawn on them goes along.
 */
interface LiveRect {
  readonly rect: SVGRectElement;
  readonly grips: Readonly<Record<LiveEdge, SVGRectElement>>;
  readonly scope: Scope;
}

const EDGES = ["right", "bottom", "top"] as const;
const WIDTH = 400;
const HEIGHT = 120;
const GAP = 20;

const rects = new Map<string, LiveRect>();
const resized = makeListeners<[rect: SVGRectElement, key: string]>(
  "[audio] What lies on a live place is not redrawn:",
);
const removed = makeListeners<[rect: SVGRectElement, key: string]>(
  "[audio] What lay on a live place is still drawn:",
);

/** Called once a hand has let go an edge, for code that draws on the place. */
export const onLiveRectResized = resized.add;

/** Called when a place has gone. */
export const onLiveRectRemoved = removed.add;

/** The place of that key, new ones below each other in the middle of the window; null in a drawing that is not shown. */
export function createLiveAudioRect(svg: SVGSVGElement, key: string): SVGRectElement | null {
  const known = rects.get(key);
  if (known) return known.rect;
  const color = nextSoundColor();
  const toGroup = screenMatrix(liveGroup(svg))?.inverse();
  if (!toGroup) return null;
  const middle = new DOMPoint(innerWidth / 2, innerHeight / 2).matrixTransform(toGroup);
  // Where a score begins and ends, half of the window lies beyond it, and shows nothing.
  const unit = fineUnitOf(svg);
  const area = svg.viewBox.baseVal;
  const x = within(middle.x - WIDTH / 2, area.x / unit, (area.x + area.width) / unit - WIDTH);
  const top = within(middle.y - HEIGHT / 2, area.y / unit, (area.y + area.height) / unit - HEIGHT);
  const y = top + rects.size * (HEIGHT + GAP);
  const live = draw(svg, key, { x, y, width: WIDTH, height: HEIGHT });
  soundStateOf(live.rect).color = color;
  rects.set(key, live);
  live.scope.add(() => {
    rects.delete(key);
    removed.tell(live.rect, key);
  });
  return live.rect;
}

function within(place: number, first: number, last: number): number {
  return Math.max(first, Math.min(place, last));
}

export function removeLiveAudioRect(key: string): void {
  rects.get(key)?.scope.dispose();
}

function clearLiveAudioRects(): void {
  for (const { scope } of [...rects.values()]) scope.dispose();
}

function draw(svg: SVGSVGElement, key: string, box: LiveBox): LiveRect {
  const scope = drawingScope()?.child() ?? makeScope();
  const grip = (edge: LiveEdge) =>
    svgElement("rect", {
      ...gripOf(box, edge),
      fill: "transparent",
      stroke: "none",
      "pointer-events": "all",
      style: `cursor: ${edge === "right" ? "ew" : "ns"}-resize`,
    });
  const grips = { right: grip("right"), bottom: grip("bottom"), top: grip("top") };
  const rect = svgElement("rect", {
    ...box,
    // An element of the score may bear the name already.
    ...(svg.getElementById(key) ? {} : { id: key }),
    "data-live-audio": key,
    "pointer-events": "fill",
    style: "cursor: grab",
    fill: "rgba(255,255,255,0.01)",
    stroke: "rgba(0,0,0,0.15)",
    "stroke-width": "0.5",
  });
  // What is drawn on the place comes to stand in the same group, and can be taken hold of as well.
  const body = svgElement("g", {}, rect);
  const all = svgElement("g", {}, ...Object.values(grips), body);
  const group = liveGroup(svg);
  group.append(all);
  scope.add(() => all.remove());

  const live = { rect, grips, scope };
  watchDrag(body, scope, (press) => moveWith(live, group, press));
  for (const edge of EDGES) {
    watchDrag(grips[edge], scope, () => ({
      move: ({ clientX, clientY }) => {
        const place = new DOMPoint(clientX, clientY).matrixTransform(screenMatrix(rect)?.inverse());
        reshape(live, stretch(boxOf(rect), edge, place));
      },
      end: () => resized.tell(rect, key),
    }));
  }
  return live;
}

function moveWith({ rect, grips }: LiveRect, group: SVGGElement, press: PointerPlace): DragGesture {
  const before = rect.transform.baseVal.consolidate()?.matrix ?? new DOMMatrix();
  rect.style.cursor = "grabbing";
  return {
    move({ clientX, clientY }) {
      const { a = 1, d = 1 } = screenMatrix(group) ?? {};
      const x = before.e + (clientX - press.clientX) / a;
      const y = before.f + (clientY - press.clientY) / d;
      const transform = `translate(${Number(x.toFixed(2))}, ${Number(y.toFixed(2))})`;
      for (const part of [rect, ...Object.values(grips)]) setAttributes(part, { transform });
    },
    end() {
      rect.style.cursor = "grab";
    },
  };
}

function reshape({ rect, grips }: LiveRect, box: LiveBox): void {
  setAttributes(rect, { ...box });
  for (const edge of EDGES) setAttributes(grips[edge], { ...gripOf(box, edge) });
}

function boxOf(rect: SVGRectElement): LiveBox {
  const { x, y, width, height } = rect;
  return { x: x.baseVal.value, y: y.baseVal.value, width: width.baseVal.value, height: height.baseVal.value };
}

function liveGroup(svg: SVGSVGElement): SVGGElement {
  const known = svg.querySelector<SVGGElement>("#velmora-live-audio-group");
  if (known) return known;
  const transform = `scale(${fineUnitOf(svg)})`;
  const group = svgElement("g", { id: "velmora-live-audio-group", transform });
  svg.append(group);
  return group;
}

onPanic(clearLiveAudioRects);
publish({ removeLiveAudioRect, clearLiveAudioRects });
