/** Whether a shape is painted dark. Null where one sees through it: what lies beneath it tells more. */
export function isPaintedDark(shape: SVGGeometryElement): boolean | null {
  const { fill, fillOpacity, opacity } = getComputedStyle(shape);
  const isSolid = /^rgb\(/.test(fill) && Number(fillOpacity) * Number(opacity) > 0.5;
  return isSolid ? lightnessOf(fill) < 0.4 : null;
}

/** 0..1, of a colour as browsers compute it. */
export function lightnessOf(colour: string): number {
  const [red = 0, green = 0, blue = 0] = (colour.match(/[\d.]+/g) ?? []).map(Number);
  return (0.3 * red + 0.59 * green + 0.11 * blue) / 255;
}
