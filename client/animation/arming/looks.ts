import { scopeOf } from "../../state/cueScope.ts";
import type { AnimCfg } from "../animCfg.ts";

/** The inline opacity that the drawing has given the element. */
const drawn = new WeakMap<Element, string>();

/** Gives an element the look of how its animation stands, within so many seconds. Only its opacity changes. */
export function showHowItStands(el: Element, cfg: AnimCfg, seconds: number): void {
  if (cfg._armOpacity !== null) fadeTo(el, opacityOf(cfg), seconds);
}

function opacityOf(cfg: AnimCfg): number | null {
  const { _armed, _armState, _fadeInTriggered, _armOpacity, _runOpacity } = cfg;
  if (!_armed) return _fadeInTriggered ? _runOpacity : _armOpacity;
  if (_armState === "registered") return 0;
  return _armState === "running" ? _runOpacity : _armOpacity;
}

/** Fades an element to an opacity; null stands for how it was drawn. */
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
  // What was written a moment ago becomes the place from which it sets out.
  if (seconds > 0) void getComputedStyle(el).opacity;
  style.transition = `opacity ${seconds}s${seconds > 0 ? " ease" : ""}`;
  style.opacity = opacity === null ? own : String(opacity);
}
