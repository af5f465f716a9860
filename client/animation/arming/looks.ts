import { scopeOf } from "../../state/cueScope.ts";
import type { AnimCfg } from "../animCfg.ts";
import { nextArmState } from "./armRules.ts";

/** How an element looks while its animation waits, starts and rests. Only its opacity changes. */

/** Seconds from waiting to running and back, under a performer's hand. */
const HAND_FADE = 0.4;

/** The inline opacity that the drawing has given the element. */
const drawn = new WeakMap<Element, string>();

/** The look in which it waits, as its `init:` says. */
export function applyPrestateBeforeStart(el: Element, cfg: AnimCfg): void {
  if (cfg._armOpacity === null) return;
  const isReady = !cfg._armed || cfg._armState === "armed";
  fadeTo(el, isReady ? cfg._armOpacity : 0, isReady ? cfg._armFade : 0);
}

/** The look in which it runs. One that fades in may leave that to its cue. */
export function applyPrestateOnStart(el: Element, cfg: AnimCfg): void {
  if (cfg._armed) armElement(el, cfg);
  else if (cfg._fadeIn === undefined && cfg._armOpacity !== cfg._runOpacity) fadeTo(el, cfg._runOpacity, 0);
}

/** Its cue has reached an animation that waits for a performer. Answers whether that has armed it. */
export function armElement(el: Element, cfg: AnimCfg): boolean {
  const next = cfg._armed && nextArmState(cfg._armState, "cue");
  if (!next) return false;
  cfg._armState = next;
  fadeTo(el, cfg._armOpacity, cfg._armFade);
  return true;
}

/** Lets an element appear that fades in, once. */
export function triggerFadeIn(el: Element, cfg: AnimCfg): boolean {
  if (cfg._fadeIn === undefined || cfg._fadeInTriggered) return false;
  cfg._fadeInTriggered = true;
  fadeTo(el, null, cfg._fadeIn);
  return true;
}

/** Its cue has gone by unmet, after a load or a jump. Answers whether it was out of sight until now. */
export function appearUnmet(el: Element, cfg: AnimCfg): boolean {
  if (cfg._armed) return armElement(el, cfg);
  if (triggerFadeIn(el, cfg)) return true;
  if (cfg._armOpacity !== 0 || cfg._fadeIn !== undefined) return false;
  fadeTo(el, cfg._runOpacity, 0);
  return true;
}

/** A performer has started or paused it. */
export function showInHand(el: Element, cfg: AnimCfg): void {
  fadeTo(el, cfg._armState === "running" ? cfg._runOpacity : cfg._armOpacity, HAND_FADE);
}

/** Null is how the element was drawn. */
function fadeTo(el: Element, opacity: number | null, seconds: number): void {
  if (!(el instanceof SVGElement || el instanceof HTMLElement)) return;
  const { style } = el;
  const own = drawn.get(el) ?? style.opacity;
  if (!drawn.has(el)) {
    drawn.set(el, own);
    scopeOf(el).add(() => {
      drawn.delete(el);
      style.transition = "";
      style.opacity = own;
    });
  }
  // What was written a moment ago becomes the start of the way.
  if (seconds > 0) void getComputedStyle(el).opacity;
  style.transition = `opacity ${seconds}s${seconds > 0 ? " ease" : ""}`;
  style.opacity = opacity === null ? own : String(opacity);
}
