import type { Scope } from "../../core/scope.ts";
import { element } from "../../ui/element.ts";
import { svgElement } from "../../ui/svgElement.ts";

/** In units of the parent. */
export interface Bounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface LauncherOptions {
  /** Of the pad. */
  readonly uid: string;
  readonly bounds: Bounds;
  /** In each bank. */
  readonly slots: number;
  readonly banks: number;
  /** Where the pad is drawn. */
  readonly parent: Element;
}

const HEIGHT = 91;
const GAP = 8;

/** The bar under a pad, by which its presets are kept and recalled. It goes with the scope. */
export function createLauncher(
  { uid, bounds, parent }: LauncherOptions,
  scope: Scope,
): SVGForeignObjectElement {
  const bar = element("div", { class: "controlxy-launcher", "data-uid": uid });
  const place = { x: bounds.x, y: bounds.y + bounds.height + GAP, width: bounds.width, height: HEIGHT };
  const container = svgElement("foreignObject", { class: "controlxy-launcher-container", ...place }, bar);
  parent.append(container);
  scope.add(() => container.remove());
  return container;
}
