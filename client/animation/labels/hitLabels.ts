import { watchFrame } from "../../core/frame.ts";
import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import type { Scope } from "../../core/scope.ts";
import { layOver } from "../../score/overlays.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { element } from "../../ui/element.ts";
import type { LabelStyle } from "../animCfg.ts";
import { onRegistered, velmoraAnimRegistry } from "../registry.ts";
import { onToggled, toggleByHand, toggleOf } from "../toggles/toggles.ts";
import { makeAnchor } from "./anchor.ts";
import { isLabelled, isLabelShown } from "./labelRules.ts";
import { mark, readToggled, type Toggled } from "./marks.ts";
import { watchTaps } from "./taps.ts";

/** A performer's handle on an element's animation: a tap starts, pauses and resumes it, and a double tap switches it. */
export interface HitLabel extends LabelStyle, Toggled {
  readonly groupEl: SVGElement;
  readonly uid: string;
  readonly kind: string;
  /** What is seen. */
  readonly div: HTMLElement;
  /** What takes the finger; faders are dragged by it. */
  readonly hit: HTMLElement;
  /** Tells the value of a fader. */
  readonly valueLabel: HTMLElement | null;
  readonly isTouchMode: boolean;
  /** Holds all three at their place. */
  readonly area: HTMLElement;
  /** Ends with the element's cues, or when another takes its place. */
  readonly scope: Scope;
}

/** A circle that runs outwards, also from a label that is only a place to touch. */
const RIPPLE = [
  { outline: "3px solid rgb(51 204 255 / 90%)", outlineOffset: "0px" },
  { outline: "3px solid rgb(51 204 255 / 0%)", outlineOffset: "24px" },
];

/** One for each uid. */
export const hitLabels: HitLabel[] = [];

const tests: ((label: HitLabel) => boolean)[] = [];
const arrivals = makeListeners<[label: HitLabel]>("[hitLabel] What joins a label failed:");

/** Lets others keep labels out of sight. Asked in each frame, so it reads nothing of layout. */
export function onlyShowLabelsIf(test: (label: HitLabel) => boolean): void {
  tests.push(test);
}

export const onLabelled = arrivals.add;

export function labelOf(uid: string): HitLabel | undefined {
  return hitLabels.find((label) => label.uid === uid);
}

/** Labels the element. One that stands already stays, so that a tap under way is not lost. */
export function createHitLabel(
  groupEl: SVGElement,
  kind: string,
  uid: string,
  { isTouchMode = false, ...style }: LabelStyle & { readonly isTouchMode?: boolean },
): HitLabel {
  const known = labelOf(uid);
  if (known?.groupEl === groupEl && known.kind === kind && known.isTouchMode === isTouchMode) return known;
  known?.scope.dispose();

  const scope = scopeOf(groupEl).child();
  const div = element("div", { class: "velmora-hit-dot", "data-uid": uid });
  const hit = element("div", { class: "velmora-hit", "data-velmora-hit": "1", "data-uid": uid });
  const valueLabel = isTouchMode
    ? element("div", { class: "velmora-hit-value", "data-value-label": "1", "data-uid": uid }, "0.00")
    : null;
  const classes = isTouchMode ? "velmora-label velmora-label--touch" : "velmora-label";
  const area = element("div", { class: classes, "data-size": style.sizeMode }, hit, div);
  if (valueLabel) area.append(valueLabel);
  area.style.setProperty("--color", style.color);

  const parts = { div, hit, valueLabel, area, scope };
  const label = { ...style, ...readToggled(toggleOf(uid)), ...parts, groupEl, uid, kind, isTouchMode };
  const anchor = makeAnchor(groupEl, style.anchorMode);
  const sizes = style.sizeMode === "follow" ? ({ knowsSize: true } as const) : {};
  scope.add(layOver(groupEl, area, { keepsSize: true, anchor, ...sizes }));
  watchTaps(hit, scope, {
    press: () => div.animate(RIPPLE, { duration: 400, easing: "ease-out" }),
    once: () =>
      groupEl.dispatchEvent(new CustomEvent("velmora-hit", { detail: { kind, uid }, bubbles: true })),
    twice: () => toggleByHand(uid),
  });
  hitLabels.push(label);
  scope.add(() => hitLabels.splice(hitLabels.indexOf(label), 1));
  mark(area, label);
  show(label);
  arrivals.tell(label);
  return label;
}

/** Shows the value of a fader on its label. */
export function updateHitLabelValue(uid: string, value: number): void {
  const valueLabel = labelOf(uid)?.valueLabel;
  if (valueLabel) valueLabel.textContent = value.toFixed(2);
}

function destroyAllHitLabels(reason = ""): void {
  console.log("[hitLabel] 🧹 DESTROY ALL", reason);
  for (const { scope } of [...hitLabels]) scope.dispose();
}

function show(label: HitLabel): void {
  const { area, groupEl, uid } = label;
  const isShown =
    isLabelShown(velmoraAnimRegistry[uid]?.cfg, groupEl.style, isOnScore(groupEl)) &&
    tests.every((test) => test(label));
  area.classList.toggle("is-out-of-sight", !isShown);
}

onToggled((uid, toggle) => {
  const label = labelOf(uid);
  if (label) mark(label.area, Object.assign(label, readToggled(toggle)));
});
onRegistered(({ el, uid, cfg }) => {
  if (cfg.label && isLabelled(cfg) && el instanceof SVGElement) createHitLabel(el, cfg.kind, uid, cfg.label);
});
watchFrame("styles", () => {
  for (const label of hitLabels) show(label);
});
publish({ _velmoraHitLabels: hitLabels, destroyAllHitLabels });
