import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import type { ParamsOf } from "../../parser/ast.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { drawingScope } from "../../state/project.ts";
import { onBarCalled } from "../../transport/bars/transportUI.ts";

type Styled = SVGElement | HTMLElement;

/** The part of its look that cues have given an element. Each cue changes what it names. */
interface UiState {
  scale: unknown;
  x: unknown;
  y: unknown;
  rotate: unknown;
  /** Waits to leave the layout. */
  leaving?: Timer;
  /** Gives it back as it was before the first cue. */
  release?: () => void;
}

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

const states = new Map<Styled, UiState>();
/** Gives what the playhead has changed the look that it had before. */
const takingBack = new Map<Styled, () => void>();

export interface UiChange {
  /** Seconds that it takes. */
  readonly dur?: number;
  /** It belongs to the way behind the playhead, and is taken back with that. */
  readonly isPassed?: boolean;
}

/** Gives an element the properties that a cue names. */
export function applyUiToElement(
  element: Styled,
  params: ParamsOf<"cueUi">,
  { dur = 0, isPassed = false }: UiChange = {},
): void {
  const { style } = element;
  const state = states.get(element) ?? takeOver(element);
  if (!isPassed) takingBack.delete(element);
  else if (!takingBack.has(element)) takingBack.set(element, rememberLook(element, state));
  const isShown = getComputedStyle(element).display !== "none";
  const visible = params["action"] === "toggle" ? !isShown : params["visible"];
  style.transition =
    dur > 0
      ? ["opacity", "transform", "background-color", "color"].map((name) => `${name} ${dur}s ease`).join(", ")
      : "none";
  if (visible !== undefined) setVisible(element, state, Boolean(visible), dur);
  if (params["opacity"] !== undefined) style.opacity = String(params["opacity"]);
  if (params["color"] !== undefined) style.color = String(params["color"]);
  if (params["bg"] !== undefined) style.backgroundColor = String(params["bg"]);
  if (params["z"] !== undefined) style.zIndex = String(params["z"]);
  for (const name of MOVES) if (params[name] !== undefined) state[name] = Number(params[name]);
  const isMoved = MOVES.some((name) => params[name] !== undefined);
  if (element instanceof SVGGraphicsElement && element.ownerSVGElement) {
    // A shape of a drawing stands where its own transform has put it.
    if (isMoved) style.transform = withinDrawing(element, describe(state));
    if (isMoved || visible !== undefined) tellMoved({ element });
  } else style.transform = describe(state);
}

/** With the drawing that asked for it, all this ends: the next score finds the page's controls in their places. */
function takeOver(element: Styled): UiState {
  const state: UiState = { scale: 1, x: 0, y: 0, rotate: 0 };
  states.set(element, state);
  const restore = rememberLook(element, state);
  state.release = () => {
    restore();
    states.delete(element);
    takingBack.delete(element);
  };
  drawingScope()?.add(state.release);
  return state;
}

function rememberLook(element: Styled, state: UiState): () => void {
  const styles = STYLES.map((name) => [name, element.style.getPropertyValue(name)] as const);
  const { scale, x, y, rotate } = state;
  return () => {
    callOff(state.leaving);
    Object.assign(state, { scale, x, y, rotate });
    for (const [name, value] of styles) element.style.setProperty(name, value);
    if (element instanceof SVGElement) tellMoved({ element, isRestored: true });
  };
}

/** The playhead goes elsewhere: nothing that it has changed on its way holds any longer. */
export function takeBackPassed(): void {
  for (const restore of takingBack.values()) restore();
  takingBack.clear();
}

/** Whoever asks for a bar gets it with all its buttons, whatever the score has made of them. */
onBarCalled((bar) => {
  for (const [element, { release }] of states)
    if (bar.contains(element) || element.contains(bar)) release?.();
});

function setVisible(element: Styled, state: UiState, visible: boolean, dur: number): void {
  const { style } = element;
  callOff(state.leaving);
  style.pointerEvents = visible ? "auto" : "none";
  if (visible) {
    style.display = "";
    // What comes into the layout only now would not fade.
    if (dur > 0) void getComputedStyle(element).opacity;
    style.opacity = "1";
  } else if (dur > 0) {
    style.opacity = "0";
    state.leaving = runAfter(dur * 1000, () => {
      style.display = "none";
    });
  } else style.display = "none";
}

function describe({ x, y, scale, rotate }: UiState): string {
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
