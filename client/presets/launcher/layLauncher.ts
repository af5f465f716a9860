import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { layOver } from "../../score/overlays.ts";
import { readBarInsets } from "../../ui/barInsets.ts";
import { element } from "../../ui/element.ts";
import { STAYS_CLEAR } from "../../ui/liftNotices.ts";
import { svgElement } from "../../ui/svgElement.ts";

/** What a launcher lies under, in px of the window. */
export type Edges = Pick<DOMRectReadOnly, "left" | "right" | "top" | "bottom">;

export interface LauncherPlace {
  /** Of the pad, or of the group of faders. */
  readonly uid: string;
  /** It is shown with this element, and goes with its drawing. */
  readonly element: Element;
  /** Of all that is shown of what it belongs to. Called while everybody looks. */
  readonly edges: () => readonly Edges[];
  readonly classes: { readonly button: string; readonly circle: string };
  /** It lies open from the start wherever it covers no more than what is under its own. */
  readonly opensByItself?: true;
}

/** Inside its frame, in px. */
export const BAR_WIDTH = 340;
/** Pixels between what a launcher belongs to and the launcher. */
const GAP = 8;
const BUTTON = 40;
/** Of the open launcher with its button, in px. */
const OPEN = { width: BUTTON + BAR_WIDTH + 18, height: 150 };

/**
 * Lays a button under something on the score, or beside what reaches down to the controls. It opens the launcher,
 * which is as large as a finger needs it at any zoom and on a drawing of any size.
 */
export function layLauncher(
  bar: HTMLElement,
  { uid, element: over, edges, classes, opensByItself }: LauncherPlace,
  scope: Scope,
): void {
  const circle = svgElement("circle", { class: classes.circle, cx: 10, cy: 10, r: 7.5, "data-uid": uid });
  const toggle = element(
    "button",
    {
      type: "button",
      class: `launcher-toggle ${STAYS_CLEAR} ${classes.button}`,
      title: "Presets",
      "data-uid": uid,
    },
    svgElement("svg", { viewBox: "0 0 20 20", width: 20, height: 20 }, circle),
  );
  let isChosen = !opensByItself;
  let isOpen = false;

  function show(open: boolean): void {
    isOpen = open;
    bar.hidden = !open;
    toggle.setAttribute("aria-expanded", String(open));
  }

  bar.classList.add("launcher-card");
  show(false);
  toggle.addEventListener("click", (event) => {
    event.stopPropagation();
    isChosen = true;
    show(!isOpen);
    if (isOpen) keepInSight(bar, toggle, edges());
  });

  /** Its upper left corner. */
  function corner(): DOMPoint {
    const all = edges();
    const below = Math.max(...all.map(({ bottom }) => bottom)) + GAP;
    const lowest = endOfSight() - BUTTON;
    if (below <= lowest) return new DOMPoint(Math.min(...all.map(({ left }) => left)), below);
    return new DOMPoint(Math.max(...all.map(({ right }) => right)) + GAP, lowest);
  }

  function hasRoom(): boolean {
    const all = edges();
    const width = Math.max(...all.map(({ right }) => right)) - Math.min(...all.map(({ left }) => left));
    return width >= OPEN.width && corner().y + OPEN.height <= endOfSight();
  }

  const leave = watchLayout(() => (isChosen || hasRoom() === isOpen ? undefined : () => show(!isOpen)));
  scope.add(leave);
  const area = element("div", { class: "controlxy-launcher-container launcher-area" }, toggle, bar);
  scope.add(layOver(over, area, { keepsSize: true, anchor: corner }));
}

/**
 * It opens beside its button, or where it covers nothing of what it belongs to: at its side, under or above it. Where
 * there is no room for that either, it lies above the button, which so stays in reach.
 */
function keepInSight(bar: HTMLElement, button: HTMLElement, edges: readonly Edges[]): void {
  bar.style.translate = "";
  const box = bar.getBoundingClientRect();
  const { left, top, right, bottom } = button.getBoundingClientRect();
  const lowest = endOfSight() - box.height;
  const places = [
    ...(top <= lowest ? [right] : []),
    Math.max(right, ...edges.map((edge) => edge.right)),
    Math.min(left, ...edges.map((edge) => edge.left)) - box.width,
  ];
  const beside = places.find((x) => x >= 0 && x + box.width <= innerWidth);
  const x = beside ?? Math.max(0, Math.min(box.left, innerWidth - box.width));
  const over = Math.min(top, ...edges.map((edge) => edge.top)) - box.height;
  const above = over >= startOfSight() ? over : top - box.height;
  const under = bottom <= lowest ? bottom : above;
  const y = beside === undefined ? under : Math.min(top, lowest);
  bar.style.translate = `${x - box.left}px ${y - box.top}px`;
}

/** The score goes on under the bars. */
const startOfSight = () => readBarInsets().top;
const endOfSight = () => innerHeight - readBarInsets().bottom;
