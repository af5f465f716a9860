/*
 * Turns a text into a QR code drawn as a single SVG path. The viewBox counts in cells, so each
 * dark one is a unit square at whole coordinates, and only width and height are in pixels.
 */
import qrcode from "qrcode-generator";

const SVG = "http://www.w3.org/2000/svg";

/** The smallest code that holds the text; `cell` is in pixels, `margin` in cells. Throws when none holds it. */
export function drawQrCode(text: string, { cell, margin }: { cell: number; margin: number }): SVGSVGElement {
  const code = qrcode(0, "M");
  code.addData(text);
  code.make();
  const count = code.getModuleCount();
  // The margin lies on both sides: 25 cells with a margin of 4 make 33, at 5 pixels each 165.
  const side = count + 2 * margin;
  const cells = Array.from(
    { length: count * count },
    (_, at) => [Math.floor(at / count), at % count] as const,
  );

  const drawing = document.createElementNS(SVG, "svg");
  drawing.setAttribute("viewBox", `0 0 ${side} ${side}`);
  drawing.setAttribute("width", `${side * cell}`);
  drawing.setAttribute("height", `${side * cell}`);
  drawing.setAttribute("shape-rendering", "crispEdges");
  const path = document.createElementNS(SVG, "path");
  path.setAttribute(
    "d",
    cells
      .filter(([row, column]) => code.isDark(row, column))
      .map(([row, column]) => `M${column + margin} ${row + margin}h1v1h-1z`)
      .join(""),
  );
  drawing.append(path);
  return drawing;
}
