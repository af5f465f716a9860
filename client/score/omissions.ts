import { svgElement } from "../ui/svgElement.ts";

/** What some browsers leave out when they are asked about a drawing. */
interface Omissions {
  /** Firefox forgets the transforms of what stands in a hidden group. */
  readonly hiddenTransforms: boolean;
  /** Safari forgets `x` and `y` in the boxes of `use` and `foreignObject`. */
  readonly offsets: boolean;
}

let found: Omissions | undefined;

/** Found out once, on a small drawing. */
export function omissions(): Omissions {
  found ??= look();
  return found;
}

function look(): Omissions {
  const hidden = svgElement("rect", { width: 1, height: 1 });
  const group = svgElement("g", { display: "none", transform: "translate(9)" }, hidden);
  const shape = svgElement("rect", { id: "velmora-omissions", width: 1, height: 1 });
  const copy = svgElement("use", { href: `#${shape.id}`, x: 9 });
  const style = "position: absolute; width: 0; height: 0";
  const drawing = svgElement("svg", { style }, group, shape, copy);
  document.documentElement.append(drawing);
  const omitted = {
    hiddenTransforms: hidden.getScreenCTM()?.e === drawing.getScreenCTM()?.e,
    offsets: copy.getBBox().x === 0,
  };
  drawing.remove();
  return omitted;
}
