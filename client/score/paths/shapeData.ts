/** The outline of any shape as path data, beginning and running as the browser draws it. */
export function shapeData(shape: SVGGeometryElement): string {
  if (shape instanceof SVGCircleElement) {
    // `baseVal.value` is in user units, whatever unit the attribute is written in.
    const { cx, cy, r } = shape;
    return ellipse(cx.baseVal.value, cy.baseVal.value, r.baseVal.value, r.baseVal.value);
  }
  if (shape instanceof SVGEllipseElement) {
    const { cx, cy, rx, ry } = shape;
    return ellipse(cx.baseVal.value, cy.baseVal.value, rx.baseVal.value, ry.baseVal.value);
  }
  if (shape instanceof SVGLineElement) {
    const { x1, y1, x2, y2 } = shape;
    return `M${x1.baseVal.value},${y1.baseVal.value}L${x2.baseVal.value},${y2.baseVal.value}`;
  }
  if (shape instanceof SVGRectElement) return rectangle(shape);
  // Pairs that follow a move without a letter are read as lines, so the list of points serves as
  // path data just as it is written.
  if (shape instanceof SVGPolygonElement) return `M${shape.getAttribute("points") ?? ""}Z`;
  if (shape instanceof SVGPolylineElement) return `M${shape.getAttribute("points") ?? ""}`;
  return shape.getAttribute("d") ?? "";
}

function ellipse(cx: number, cy: number, rx: number, ry: number): string {
  const quarter = `A${rx},${ry} 0 0 1 `;
  // Clockwise from the right: a circle at 80,70 with radius 50 begins at 130,70 and goes through
  // 80,120, then 30,70, then 80,20. The fourth arc is back at the start, so `Z` adds no line.
  const corners = [`${cx},${cy + ry}`, `${cx - rx},${cy}`, `${cx},${cy - ry}`, `${cx + rx},${cy}`];
  return `M${cx + rx},${cy}${corners.map((corner) => quarter + corner).join("")}Z`;
}

function rectangle(shape: SVGRectElement): string {
  const [x, y] = [shape.x.baseVal.value, shape.y.baseVal.value];
  const [width, height] = [shape.width.baseVal.value, shape.height.baseVal.value];
  // One radius without the other counts for both.
  const across = shape.hasAttribute("rx") ? shape.rx : shape.ry;
  const down = shape.hasAttribute("ry") ? shape.ry : shape.rx;
  // Half a side is the most a radius can take; beyond it the straight parts below would run
  // backwards. A width of 100 with a radius of 8 leaves 84.
  const rx = Math.min(across.baseVal.value, width / 2);
  const ry = Math.min(down.baseVal.value, height / 2);
  // A radius of zero in either direction makes all corners square.
  if (!rx || !ry) return `M${x},${y}h${width}v${height}h${-width}Z`;
  const corner = (dx: number, dy: number) => `a${rx},${ry} 0 0 1 ${dx},${dy}`;
  const [flat, upright] = [width - 2 * rx, height - 2 * ry];
  return `M${x + rx},${y}h${flat}${corner(rx, ry)}v${upright}${corner(-rx, ry)}h${-flat}${corner(-rx, -ry)}v${-upright}${corner(rx, -ry)}Z`;
}
