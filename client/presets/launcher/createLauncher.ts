import type { Scope } from "../../core/scope.ts";
import { fineUnitIn } from "../../score/fineUnit.ts";
import { watchPresses } from "../../ui/presses.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { padPresets } from "../controlXYPresets.ts";
import { makeLauncherBar } from "./launcherBar.ts";
import type { LauncherSize } from "./launcherRules.ts";

/** In units of the parent. */
export interface Bounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface LauncherOptions extends LauncherSize {
  /** Of the pad. */
  readonly uid: string;
  readonly bounds: Bounds;
  /** Where the pad is drawn. */
  readonly parent: Element;
}

const HEIGHT = 91;
const GAP = 8;

/** The bar under a pad, by which its presets are kept and recalled. It goes with the scope. */
export function createLauncher(
  { uid, bounds, parent, ...size }: LauncherOptions,
  scope: Scope,
): SVGForeignObjectElement {
  // Of a drawing in millimetres, few units would hold no button.
  const unit = fineUnitIn(parent);
  const transform = `scale(${unit})`;
  const [left, bottom, width] = [bounds.x / unit, (bounds.y + bounds.height) / unit, bounds.width / unit];
  const container = svgElement("foreignObject", {
    class: "controlxy-launcher-container",
    x: left,
    y: bottom + GAP,
    width,
    height: HEIGHT,
    transform,
  });
  container.append(makeLauncherBar(padPresets, uid, { ...size, width }, scope));
  // It lies beside the bar, and so can bring it back.
  const place = { cx: left - 20, cy: bottom + 20 };
  const toggle = svgElement(
    "g",
    { class: "controlxy-hideshow", transform },
    svgElement("circle", { ...place, r: 20, fill: "transparent" }),
    svgElement("circle", {
      ...place,
      r: 7.5,
      class: "controlxy-hideshow-circle",
      fill: "rgba(41, 128, 185, 0.15)",
      stroke: "#2980b9",
      "stroke-width": 2,
    }),
  );
  watchPresses(toggle, scope, {
    click() {
      container.style.display = container.style.display === "none" ? "" : "none";
    },
  });
  parent.append(container, toggle);
  scope.add(() => {
    container.remove();
    toggle.remove();
  });
  return container;
}
