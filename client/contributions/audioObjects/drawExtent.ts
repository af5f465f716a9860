/*
 * Builds the line, end bar and handle that show an object's extent, and shifts its ends later
 * without a new drawing. The parts are found again by class, so the names given in drawing and
 * those in the selectors must agree. Extents and widths come in world units and are converted
 * here, while bar and handle sizes are already in handy units.
 */
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { inHandyUnits } from "../handyUnit.ts";
import type { AudioObject } from "./audioObjects.ts";
import { displayModeOf, extentOf, sizeOf } from "./objectShape.ts";

const HALF_START_BAR = 8;
const HALF_END_BAR = 10;
const DASHES: Readonly<Record<string, string>> = { audio: "2 6", audioPool: "4 4" };

/** The dashed line that shows for how long the playhead is in an object. Its dashes move while it sounds. */
export function drawExtent(object: AudioObject): SVGGElement {
  const isBesideWaveform = displayModeOf(object) === "waveform-line";
  const size = sizeOf(object);
  const [width, height] = [inHandyUnits(size.width), inHandyUnits(size.height)];
  // The middle of the waveform, below what is said of it.
  const fontSize = Math.min(20, Math.max(10, 0.07 * height));
  const band = isBesideWaveform ? 2.4 * fontSize + 4 : 0;
  // At a height of 120 handy units the font size is raised from 8.4 to 10, the band is 28 and y is
  // 74; without a waveform y is 60.
  const y = band + (height - band) / 2;
  const line = svgElement("line", {
    class: "vlm-audio-reach",
    x1: isBesideWaveform ? width : 0,
    y1: y,
    y2: y,
    "stroke-dasharray": DASHES[object.trigger.type] ?? "6 4",
  });
  const bar = { y1: y - HALF_END_BAR, y2: y + HALF_END_BAR };
  const group = svgElement(
    "g",
    { class: "velmora-line-extent" },
    ...(isBesideWaveform ? [] : [svgElement("line", { y1: y - HALF_START_BAR, y2: y + HALF_START_BAR })]),
    line,
    svgElement("line", { class: "vlm-audio-end", ...bar }),
    svgElement("rect", { class: "vlm-audio-end-handle", y: y - 12, width: 16, height: 24 }),
  );
  // Line end, bar and handle have no x position until this call.
  moveExtentEnd(group, extentOf(object));
  return group;
}

export function moveExtentEnd(holder: SVGGElement, extent: number): void {
  const x = inHandyUnits(extent);
  const part = (name: string) => holder.querySelector(`.vlm-audio-${name}`);
  const [line, bar, handle] = [part("reach"), part("end"), part("end-handle")];
  if (line) setAttributes(line, { x2: x });
  if (bar) setAttributes(bar, { x1: x, x2: x });
  // Half the handle's width of 16, which centres it on the end.
  if (handle) setAttributes(handle, { x: x - 8 });
}

/** The line begins where the waveform ends. */
export function moveExtentStart(holder: SVGGElement, width: number): void {
  const line = holder.querySelector(".vlm-audio-reach");
  if (line) setAttributes(line, { x1: inHandyUnits(width) });
}
