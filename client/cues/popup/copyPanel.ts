import { parseCueToAST } from "../../parser/parseCue.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { copyFor, makePortable } from "../../score/drawing/portablePart.ts";
import { referencesIn } from "../../score/drawing/references.ts";
import { svgElement } from "../../ui/svgElement.ts";

/** Shapes whose place a button over the score has taken. */
const PLACEHOLDER = "velmora-button-placeholder";

/** Draws a panel once more, with the look that it has in its own drawing. Answers what closes it there. */
export function copyPanel(panel: SVGGraphicsElement, drawing: SVGSVGElement): SVGElement[] {
  const copy = copyFor(drawing, makePortable(panel));
  copy.removeAttribute("transform");
  const referredTo = new Set(referencesIn(copy).flatMap(({ ids }) => ids));
  const sheets = panel.ownerSVGElement?.querySelectorAll("style") ?? [];
  const rules = Array.from(sheets, ({ textContent }) => textContent).join("\n");
  const isNeeded = (id: string) => referredTo.has(id) || rules.includes(`#${CSS.escape(id)}`);
  for (const part of copy.querySelectorAll("[id]")) {
    if (/^(?:ui|button)\(/.test(part.id)) part.id = `overlay-${part.id}`;
    else if (!isNeeded(part.id)) part.removeAttribute("id");
  }
  drawing.append(copy);
  for (const shape of copy.querySelectorAll<SVGGraphicsElement>(`.${PLACEHOLDER}`)) drawButton(shape);
  const closers = copy.querySelectorAll<SVGElement>('[id*="action:toggle"], [data-velmora*="action:toggle"]');
  for (const closer of closers) closer.classList.add("popup-overlay-close");
  return [...closers];
}

/** The button itself stays over the score: here its shape takes the presses, and this is what is seen. */
function drawButton(shape: SVGGraphicsElement): void {
  shape.classList.remove(PLACEHOLDER);
  const cue = parseCueToAST(shape.getAttribute("data-velmora") ?? shape.id.replace("overlay-", ""));
  if (cue?.type !== "cueButton") return;
  const { x, y, width, height } = boxOf(shape);
  const label = svgElement("text", {
    x: x + width / 2,
    y: y + height / 2,
    "font-size": Math.min(height * 0.38, (width * 1.4) / cue.label.length),
  });
  label.textContent = cue.label;
  const face = svgElement("rect", { x, y, width, height, rx: Math.min(width, height) * 0.2 });
  const transform = shape.getAttribute("transform") ?? "";
  shape.style.opacity = "0";
  shape.after(svgElement("g", { class: "popup-overlay-button", transform }, face, label));
}
