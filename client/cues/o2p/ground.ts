import { animationsOn } from "../../animation/registry.ts";
import { carriageHolderOf } from "../../animation/wrappers.ts";
import { watchLayout } from "../../core/frame.ts";
import { onMeasuring } from "../../engine/scanHooks.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { matrixBetween } from "../../score/boxes/drawnMatrix.ts";
import { shapeNamed } from "../../score/drawnName.ts";

/** A path and its traveller may stand in groups of their own, which turn and move. */
export interface Ground {
  /** From the path's coordinates to those of what holds the traveller's carriage. */
  readonly matrix: DOMMatrixReadOnly;
}

interface WatchedGround {
  matrix: DOMMatrixReadOnly;
  readonly path: SVGGraphicsElement;
  readonly holder: SVGGraphicsElement;
  /** What could move the one and not the other. */
  readonly between: readonly Element[];
  readonly onChange: () => void;
}

interface Measure {
  readonly path: Element;
  readonly matrix: DOMMatrixReadOnly;
}

/** Taken with the whole drawing, before anything moves. */
const measures = new WeakMap<Element, Measure>();
const grounds = new Set<WatchedGround>();
let nextToCheck = 0;

/** Keeps the ground up to date until the signal says that the traveller is gone. */
export function watchGround(
  element: SVGGraphicsElement,
  path: SVGGraphicsElement,
  { signal, onChange }: { readonly signal: AbortSignal; readonly onChange: () => void },
): Ground {
  const holder = holderOf(element);
  const known = measures.get(element);
  const matrix =
    known?.path === path ? known.matrix : (matrixBetween(path, holder) ?? new DOMMatrixReadOnly());
  const ground = { matrix, path, holder, between: betweenOf(path, holder), onChange };
  grounds.add(ground);
  signal.addEventListener("abort", () => grounds.delete(ground));
  return ground;
}

export function pathNear(element: Element, id: string): SVGGeometryElement | null {
  const path = shapeNamed(element, id);
  return path instanceof SVGGeometryElement ? path : null;
}

function holderOf(element: SVGGraphicsElement): SVGGraphicsElement {
  const holder = carriageHolderOf(element);
  return holder instanceof SVGGraphicsElement ? holder : element;
}

function betweenOf(path: Element, holder: Element): Element[] {
  const upTo = (from: Element, other: Element) => {
    const found: Element[] = [];
    for (let at: Element | null = from; at && !at.contains(other); at = at.parentElement) found.push(at);
    return found;
  };
  return [...upTo(path, holder), ...upTo(holder, path)];
}

function isMoving({ between }: WatchedGround): boolean {
  return between.some((element) => animationsOn(element).some(({ cfg }) => cfg._anim !== null));
}

function isSame(one: DOMMatrixReadOnly, other: DOMMatrixReadOnly): boolean {
  const tremor = 1e-3;
  return (["a", "b", "c", "d", "e", "f"] as const).every((key) => Math.abs(one[key] - other[key]) < tremor);
}

// Most of them never move: one a frame is looked at all the same, since a script or a hand may have moved it.
watchLayout(() => {
  const all = [...grounds];
  nextToCheck = (nextToCheck + 1) % Math.max(1, all.length);
  const changed = all.flatMap((ground, index) => {
    if (index !== nextToCheck && !isMoving(ground)) return [];
    const matrix = matrixBetween(ground.path, ground.holder);
    return matrix && !isSame(matrix, ground.matrix) ? [{ ground, matrix }] : [];
  });
  if (changed.length === 0) return undefined;
  return () => {
    for (const { ground, matrix } of changed) {
      ground.matrix = matrix;
      ground.onChange();
    }
  };
});

onMeasuring((found) => {
  for (const { element, cue } of found) {
    if (cue.type !== "cueO2P" || !(element instanceof SVGGraphicsElement)) continue;
    const path = pathNear(element, String(lastOfEach(cue.args)["path"]));
    const matrix = path && matrixBetween(path, holderOf(element));
    if (matrix) measures.set(element, { path, matrix });
  }
});
