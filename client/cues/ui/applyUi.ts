import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import type { Scope } from "../../core/scope.ts";
import type { ParamsOf } from "../../parser/ast.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { onBarCalled } from "../../transport/bars/transportUI.ts";

type Styled = SVGElement | HTMLElement;

/** What has been named of an element's look, however often, for as long as one scope lasts. */
interface UiChange {
  readonly named: ParamsOf<"cueUi">;
  readonly until: Scope;
}

interface UiLook {
  /** Its inline styles from before the first cue. */
  readonly drawn: readonly (readonly [name: string, value: string])[];
  /** All that hold now, in their order. */
  changes: readonly UiChange[];
  /** Waits to leave the layout. */
  leaving?: Timer;
}

const AT_REST = { scale: 1, x: 0, y: 0, rotate: 0 } as const;
const MOVES = ["scale", "x", "y", "rotate"] as const;
const STYLES = [
  "opacity",
  "transform",
  "transition",
  "display",
  "pointer-events",
  "color",
  "background-color",
  "z-index",
];

const looks = new Map<Styled, UiLook>();

/** Gives an element the properties that a cue names, in so many seconds. With the scope they are taken back. */
export function applyUiToElement(
  element: Styled,
  params: ParamsOf<"cueUi">,
  dur: number,
  until: Scope,
): void {
  const look = looks.get(element) ?? takeOver(element);
  const isShown = getComputedStyle(element).display !== "none";
  const named = params["action"] === "toggle" ? { ...params, visible: !isShown } : params;
  const before = look.changes.find((change) => change.until === until);
  const others = look.changes.filter((change) => change !== before);
  look.changes = [...others, { named: { ...before?.named, ...named }, until }];
  write(element, look, named, dur);
  if (before) return;
  until.add(() => {
    const isIts = (change: UiChange) => change.until === until;
    if (look.changes.some(isIts)) changeLook(element, look, (change) => !isIts(change));
  });
}

function takeOver(element: Styled): UiLook {
  const drawn = STYLES.map((name) => [name, element.style.getPropertyValue(name)] as const);
  const look = { drawn, changes: [] };
  looks.set(element, look);
  return look;
}

/** Takes back some changes of an element, which then looks as if only the others had been made. */
function changeLook(element: Styled, look: UiLook, isKept: (change: UiChange) => boolean): void {
  const kept = look.changes.filter(isKept);
  callOff(look.leaving);
  for (const [name, value] of look.drawn) element.style.setProperty(name, value);
  look.changes = [];
  for (const change of kept) {
    look.changes = [...look.changes, change];
    write(element, look, change.named, 0);
  }
  if (kept.length === 0) looks.delete(element);
  if (element instanceof SVGElement) tellMoved({ element, isRestored: true });
}

/** Whoever asks for a bar gets it with all its buttons, whatever the score has made of them. */
onBarCalled((bar) => {
  for (const [element, look] of looks)
    if (bar.contains(element) || element.contains(bar)) changeLook(element, look, () => false);
});

function write(element: Styled, look: UiLook, named: ParamsOf<"cueUi">, dur: number): void {
  const { style } = element;
  const { visible, opacity, color, bg, z } = named;
  style.transition =
    dur > 0
      ? ["opacity", "transform", "background-color", "color"].map((name) => `${name} ${dur}s ease`).join(", ")
      : "none";
  if (visible !== undefined) setVisible(element, look, Boolean(visible), dur);
  if (opacity !== undefined) style.opacity = String(opacity);
  if (color !== undefined) style.color = String(color);
  if (bg !== undefined) style.backgroundColor = String(bg);
  if (z !== undefined) style.zIndex = String(z);
  const isMoved = MOVES.some((name) => named[name] !== undefined);
  if (element instanceof SVGGraphicsElement && element.ownerSVGElement) {
    // A shape of a drawing stands where its own transform has put it.
    if (isMoved) style.transform = withinDrawing(element, describeMoves(look));
    if (isMoved || visible !== undefined) tellMoved({ element });
  } else style.transform = describeMoves(look);
}

function setVisible(element: Styled, look: UiLook, visible: boolean, dur: number): void {
  const { style } = element;
  callOff(look.leaving);
  style.pointerEvents = visible ? "auto" : "none";
  if (visible) {
    style.display = "";
    // What comes into the layout only now would not fade.
    if (dur > 0) void getComputedStyle(element).opacity;
    style.opacity = "1";
  } else if (dur > 0) {
    style.opacity = "0";
    look.leaving = runAfter(dur * 1000, () => {
      style.display = "none";
    });
  } else style.display = "none";
}

/** Where the changes move an element. Of each property, the last one that is named counts. */
function describeMoves({ changes }: UiLook): string {
  const [scale, x, y, rotate] = MOVES.map((name) =>
    Number(changes.findLast(({ named }) => named[name] !== undefined)?.named[name] ?? AT_REST[name]),
  );
  return `translate(${x}px, ${y}px) scale(${scale}) rotate(${rotate}deg)`;
}

/** About the middle of the shape, as on the page, and after the transform with which it was drawn. */
function withinDrawing(element: SVGGraphicsElement, moves: string): string {
  const { x, y, width, height } = boxOf(element);
  const drawn = DOMMatrix.fromMatrix(element.transform.baseVal.consolidate()?.matrix);
  const middle = new DOMPoint(x + width / 2, y + height / 2).matrixTransform(drawn);
  const [to, back] = [middle, { x: -middle.x, y: -middle.y }].map((at) => `translate(${at.x}px, ${at.y}px)`);
  return `${to} ${moves} ${back} ${drawn}`;
}
