import { within01 } from "../../../common/within01.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";

/** A fader's position for a gain, both as shares of the most: the lower half of the fader is for what is soft. */
export const positionOfGain = (gain: number): number => Math.sqrt(within01(gain));
export const gainAt = (position: number): number => within01(position) ** 2;

const WIDTH = 8;
const HANDLE_HEIGHT = 2;

/** Shows at an object's left edge where its gain fader stands. */
export function gainStrip(): SVGGElement {
  return svgElement(
    "g",
    { class: "velmora-gain-strip" },
    svgElement("rect", { width: WIDTH, rx: 1 }),
    svgElement("rect", { class: "gain-fill", width: WIDTH, rx: 1 }),
    svgElement("rect", { class: "gain-handle", width: WIDTH, height: HANDLE_HEIGHT }),
  );
}

/** `share` of the most that it can have. */
export function drawGain(holder: SVGGElement, share: number): void {
  const [ground, fill, handle] = holder.querySelectorAll(".velmora-gain-strip rect");
  const body = holder.querySelector<SVGRectElement>(".vlm-audio-body");
  if (!ground || !fill || !handle || !body) return;
  const height = Number(body.getAttribute("height"));
  const level = positionOfGain(share) * height;
  setAttributes(ground, { height });
  setAttributes(fill, { y: height - level, height: level });
  setAttributes(handle, { y: Math.max(0, height - level - 1) });
}
