import { svgElement } from "../../ui/svgElement.ts";

/** In which browsers disagree about a drawing. */
interface Traits {
  /** Firefox forgets the transforms of what stands in a hidden group. */
  readonly forgetsHiddenTransforms: boolean;
  /** Safari forgets `x` and `y` in the boxes of `use` and `foreignObject`. */
  readonly forgetsOffsets: boolean;
  /** In Firefox, a shape's box on the screen holds its strokes. */
  readonly countsStrokes: boolean;
}

let found: Traits | undefined;

/** Found out once, on a small drawing. */
export function browserTraits(): Traits {
  found ??= look();
  return found;
}

function look(): Traits {
  const hidden = svgElement("rect", { width: 1, height: 1 });
  const group = svgElement("g", { display: "none", transform: "translate(9)" }, hidden);
  const shape = svgElement("rect", { id: "velmora-traits", width: 1, height: 1, stroke: "red" });
  const copy = svgElement("use", { href: `#${shape.id}`, x: 9 });
  const style = "position: absolute; width: 0; height: 0";
  const drawing = svgElement("svg", { style }, group, shape, copy);
  document.documentElement.append(drawing);
  const traits = {
    forgetsHiddenTransforms: hidden.getScreenCTM()?.e === drawing.getScreenCTM()?.e,
    forgetsOffsets: copy.getBBox().x === 0,
    countsStrokes: shape.getBoundingClientRect().width > 1,
  };
  drawing.remove();
  return traits;
}
