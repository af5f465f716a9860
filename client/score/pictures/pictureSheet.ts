import { onRescaled } from "../../state/geometry.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import type { Box } from "./boxes.ts";
import type { KeptPictures } from "./keptPictures.ts";

/** How much more than its piece of the score each picture holds, so that its borders can follow the pixels. */
const SPARE = 0.01;

/** A second drawing under the score's own, with the same units, that shows pictures side by side. */
export interface PictureSheet {
  readonly element: SVGSVGElement;
  /** Adds the picture of one piece of the score, whose text the function writes, and waits until it can be shown. */
  add(piece: Box, draw: (frame: Box) => Promise<string>): Promise<void>;
  remove(): void;
}

export function makeSheet(drawing: SVGSVGElement, kept: KeptPictures): PictureSheet {
  const pieces: { readonly window: SVGSVGElement; readonly box: Box }[] = [];
  const element = svgElement("svg", { class: "score-pictures", "aria-hidden": "true" });
  const layUnder = () => {
    for (const name of ["viewBox", "preserveAspectRatio"])
      if (drawing.hasAttribute(name)) element.setAttribute(name, drawing.getAttribute(name)!);
  };
  layUnder();
  const leave = onRescaled(layUnder);
  // The drawing's own would cover the pictures.
  element.style.background = getComputedStyle(drawing).background;
  drawing.after(element);
  const resizes = new ResizeObserver(() => {
    for (const { window, box } of pieces) placeOnPixels(window, box, element);
  });
  resizes.observe(element);

  return {
    element,
    async add(box, draw) {
      const [spareX, spareY] = [(box.right - box.left) * SPARE, (box.bottom - box.top) * SPARE];
      const frame = {
        left: box.left - spareX,
        top: box.top - spareY,
        right: box.right + spareX,
        bottom: box.bottom + spareY,
      };
      const { image, isThere } = kept.pictureOf(pieces.length, await draw(frame));
      setAttributes(image, boxAttributes(frame));
      const window = svgElement("svg", {}, image);
      pieces.push({ window, box });
      placeOnPixels(window, box, element);
      element.append(window);
      await isThere;
    },
    remove() {
      leave();
      resizes.disconnect();
      element.remove();
    },
  };
}

/** Lets pictures meet between pixels of the screen: within one, two neighbours would both be faint. */
function placeOnPixels(window: SVGSVGElement, box: Box, sheet: SVGSVGElement): void {
  const scale = (sheet.getScreenCTM()?.a ?? 1) * devicePixelRatio;
  const { x, y } = sheet.viewBox.baseVal;
  const snap = (at: number, origin: number) => Math.round((at - origin) * scale) / scale + origin;
  const place = boxAttributes({
    left: snap(box.left, x),
    top: snap(box.top, y),
    right: snap(box.right, x),
    bottom: snap(box.bottom, y),
  });
  setAttributes(window, { ...place, viewBox: Object.values(place).join(" ") });
}

function boxAttributes({ left, top, right, bottom }: Box) {
  return { x: left, y: top, width: right - left, height: bottom - top };
}
