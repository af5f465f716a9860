import { boxOf } from "../boxes/boxOf.ts";

/** The pattern that fills a shape, its chain of references and its units resolved. */
export interface FillPattern {
  readonly source: SVGPatternElement;
  /** One tile, before `transform`. */
  readonly tile: DOMRectReadOnly;
  /** From the grid of tiles to the shape's own coordinates. */
  readonly transform: DOMMatrix;
  /** What one tile holds, each with the matrix from its own coordinates to the tile's corner. */
  readonly objects: readonly PatternObject[];
}

export interface PatternObject {
  readonly element: SVGGraphicsElement;
  readonly matrix: DOMMatrix;
}

export function readFillPattern(shape: SVGGeometryElement): FillPattern | null {
  const id = /^url\(["']?[^"')]*#([^"')]+)/.exec(getComputedStyle(shape).fill)?.[1];
  const chain = id === undefined ? [] : referenceChain(decodeURIComponent(id));
  const source = chain.find((pattern) => pattern.childElementCount > 0);
  if (!source) return null;
  /** What a pattern leaves out comes from the one that it refers to. */
  const owner = (attribute: string) => chain.find((pattern) => pattern.hasAttribute(attribute)) ?? source;

  const box = boxOf(shape);
  const tile = tileOf(owner, box);
  if (!(tile.width > 0 && tile.height > 0)) return null;
  const content = contentMatrix(owner, tile, box);
  const objects = [...source.children]
    .filter((child) => child instanceof SVGGraphicsElement)
    .map((element) => ({ element, matrix: content.multiply(matrixOf(element.transform.baseVal)) }));
  return {
    source,
    tile,
    transform: matrixOf(owner("patternTransform").patternTransform.baseVal),
    objects: withoutRepeats(objects, tile),
  };
}

type Owner = (attribute: string) => SVGPatternElement;

function referenceChain(id: string): SVGPatternElement[] {
  const chain: SVGPatternElement[] = [];
  let next = document.getElementById(id);
  while (next instanceof SVGPatternElement && !chain.includes(next)) {
    chain.push(next);
    next = document.getElementById(next.href.baseVal.replace(/^#/, ""));
  }
  return chain;
}

function tileOf(owner: Owner, box: DOMRectReadOnly): DOMRect {
  const length = (name: "x" | "y" | "width" | "height") => owner(name)[name].baseVal;
  if (owner("patternUnits").getAttribute("patternUnits") === "userSpaceOnUse") {
    return new DOMRect(length("x").value, length("y").value, length("width").value, length("height").value);
  }
  const share = (name: "x" | "y" | "width" | "height") => {
    const { unitType, valueInSpecifiedUnits } = length(name);
    return unitType === SVGLength.SVG_LENGTHTYPE_PERCENTAGE
      ? valueInSpecifiedUnits / 100
      : valueInSpecifiedUnits;
  };
  return new DOMRect(
    box.x + share("x") * box.width,
    box.y + share("y") * box.height,
    share("width") * box.width,
    share("height") * box.height,
  );
}

function contentMatrix(owner: Owner, tile: DOMRectReadOnly, box: DOMRectReadOnly): DOMMatrix {
  const view = owner("viewBox").viewBox.baseVal;
  if (view && view.width > 0 && view.height > 0) {
    const scale = Math.min(tile.width / view.width, tile.height / view.height);
    return new DOMMatrix()
      .translate((tile.width - view.width * scale) / 2, (tile.height - view.height * scale) / 2)
      .scale(scale)
      .translate(-view.x, -view.y);
  }
  return owner("patternContentUnits").getAttribute("patternContentUnits") === "objectBoundingBox"
    ? new DOMMatrix().scale(box.width, box.height)
    : new DOMMatrix();
}

/**
 * An object that crosses the edge of a tile is drawn again at the opposite edge, so that the tiles join. Real
 * copies are whole, so one of the two is enough.
 */
function withoutRepeats(objects: readonly PatternObject[], tile: DOMRectReadOnly): PatternObject[] {
  const seen: { x: number; y: number; size: string }[] = [];
  const isWhole = (share: number) => Math.abs(share - Math.round(share)) < 0.001;
  return objects.filter(({ element, matrix }) => {
    const box = boxOf(element);
    const { x, y } = matrix.transformPoint({ x: box.x + box.width / 2, y: box.y + box.height / 2 });
    const size = `${element.tagName} ${box.width.toFixed(3)} ${box.height.toFixed(3)}`;
    const repeats = seen.some((other) => {
      const across = (x - other.x) / tile.width;
      const down = (y - other.y) / tile.height;
      return size === other.size && isWhole(across) && isWhole(down) && Math.hypot(across, down) > 0.5;
    });
    seen.push({ x, y, size });
    return !repeats;
  });
}

function matrixOf(transforms: SVGTransformList): DOMMatrix {
  let matrix = new DOMMatrix();
  for (let at = 0; at < transforms.numberOfItems; at++) {
    matrix = matrix.multiply(DOMMatrix.fromMatrix(transforms.getItem(at).matrix));
  }
  return matrix;
}
