import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { inkOverlay } from "./drawnStrokes.ts";

/** A light behind strokes. One line behind all of them: a filter on each would take seconds to paint. */
export function makeGlow(px: number, opacity: number) {
  const glow = svgElement("path", {
    fill: "none",
    stroke: "#4a9eff",
    "stroke-opacity": opacity,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
  });
  glow.style.pointerEvents = "none";
  return {
    glow,
    show(paths: readonly SVGPathElement[]): void {
      glow.remove();
      if (paths.length === 0) return;
      const widths = paths.map((path) => Number(path.getAttribute("stroke-width")));
      const d = paths.map((path) => path.getAttribute("d")).join("");
      setAttributes(glow, { d, "stroke-width": Math.max(...widths) + 2 * px });
      inkOverlay.prepend(glow);
    },
  };
}
