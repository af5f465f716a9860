import { screenMatrix } from "../../score/svgCoords.ts";
import { watchPresses } from "../../ui/presses.ts";
import { fadeSvg } from "./fades.ts";
import { isDarkAt } from "./ground.ts";
import { durationOf, type Showing } from "./showing.ts";
import { faceOf, readStyle, type TextFace } from "./textFace.ts";
import { textFont } from "./textFont.ts";
import type { TextCueParams } from "./textParams.ts";
import { waitUntil } from "./waits.ts";
import { wrapLines } from "./wrapLines.ts";

const SVG = "http://www.w3.org/2000/svg";

/** Copied from the cue's style as it stands. */
const COPIED = ["font-weight", "font-style", "letter-spacing", "word-spacing", "font-variant"];

const INHERITED = ["fill", "font", "letter-spacing", "word-spacing"]
  .map((name) => `${name}: inherit`)
  .join(";");

/**
 * A text that becomes part of the drawing, beneath its anchor: it moves and zooms with it, and stays sharp. Lengths
 * are units of the group that it joins.
 */
export async function runSvgReveal(showing: Showing, anchor: SVGGraphicsElement): Promise<undefined> {
  const { params, items, token, scope, dismiss, from } = showing;
  const host = anchor.closest("g") ?? anchor.ownerSVGElement ?? anchor;
  const style = readStyle(params.style);
  const face = faceOf(style);
  const block = document.createElementNS(SVG, "g");
  block.classList.add("cue-text-reveal");
  block.dataset["uid"] = params.uid;
  const { x, y } = cornerBelow(anchor, host, params);
  block.setAttribute("transform", `translate(${x} ${y})`);
  const { left, bottom } = anchor.getBoundingClientRect();
  const ink = isDarkAt(left + 1, bottom + 1) ? "#fff" : "#000";
  block.setAttribute("fill", style.get("color") || style.get("fill") || ink);
  block.setAttribute("font-size", String(face.fontSize));
  block.style.fontFamily = style.get("font-family") || textFont() || "sans-serif";
  for (const name of COPIED) block.style.setProperty(name, style.get(name) ?? "");
  watchPresses(block, scope, { click: dismiss });
  scope.add(() => block.remove());
  host.append(block);

  let top = 0;
  let at = from;
  for (const item of items) {
    const group = document.createElementNS(SVG, "g");
    group.setAttribute("opacity", "0");
    block.append(group);
    top = layoutSvgRevealItem(group, item.text, top, { ...face, width: params.width, wrap: params.wrap });
    void fadeSvg(group, [0, 1], params.fade, token);
    at += durationOf(item, params);
    await waitUntil(at, token);
    if (token.cancel) return;
  }
  await waitUntil(at + params.linger * 1000, token);
  await fadeSvg(block, [1, 0], params.fadeout * 1000, token);
}

function cornerBelow(
  anchor: SVGGraphicsElement,
  host: SVGGraphicsElement,
  { offsetX, offsetY }: TextCueParams,
): DOMPoint {
  const box = anchor.getBoundingClientRect();
  const toHost = screenMatrix(host)?.inverse();
  const corners = [new DOMPoint(box.left, box.top), new DOMPoint(box.right, box.bottom)].map((corner) =>
    corner.matrixTransform(toHost),
  );
  const x = Math.min(...corners.map((corner) => corner.x));
  const y = Math.max(...corners.map((corner) => corner.y));
  return new DOMPoint(x + offsetX, y + offsetY);
}

interface RevealLayout extends TextFace {
  readonly width: number;
  readonly wrap: boolean;
}

/** Adds the lines of an item from `top` on. Answers where the next one begins. */
function layoutSvgRevealItem(
  group: SVGGElement,
  text: string,
  top: number,
  { width, fontSize, lineHeight, align, wrap }: RevealLayout,
): number {
  const [x, anchor] =
    align === "center"
      ? [width / 2, "middle"]
      : /^(?:right|end)$/.test(align)
        ? [width, "end"]
        : [0, "start"];
  const addLine = (content: string): SVGTextElement => {
    const line = document.createElementNS(SVG, "text");
    line.setAttribute("x", String(x));
    line.setAttribute("text-anchor", anchor);
    line.setAttributeNS("http://www.w3.org/XML/1998/namespace", "xml:space", "preserve");
    // The drawing's own rules for its texts are not meant for this one.
    line.style.cssText = INHERITED;
    line.textContent = content;
    group.append(line);
    return line;
  };
  const ruler = addLine("");
  const measure = (line: string) => {
    ruler.textContent = line;
    return ruler.getComputedTextLength();
  };
  const lines = wrap ? wrapLines(text, width, measure) : text.split(/\r?\n/);
  ruler.remove();
  const baseline = top + (lineHeight - fontSize) / 2 + 0.8 * fontSize;
  for (const [index, line] of lines.entries())
    if (line) addLine(line).setAttribute("y", String(baseline + index * lineHeight));
  return top + lines.length * lineHeight;
}
