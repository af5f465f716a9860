import type { CueValue } from "../../parser/ast.ts";
import { shapeNamed } from "../../score/drawnName.ts";

/** What a `waveform:` means, "self" or the id of an element; null for what stands in no drawing. */
export function displayTarget(
  target: CueValue | undefined,
  element: Element | null,
): SVGGraphicsElement | null {
  const found = (target ?? "self") === "self" ? element : shapeNamed(element, String(target));
  return found instanceof SVGGraphicsElement && found.parentNode ? found : null;
}
