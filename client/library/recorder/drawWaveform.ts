/*
 * Draws the outline of a sound from its highest and lowest peaks, scaled to the screen's pixel
 * density.
 */
import type { PeakEnvelopes } from "../../sound/displays/peaks.ts";

/** Share of half the height that full scale reaches. */
const REACH = 0.9;

/** Draws a sound at its true level, in the canvas's own colour. Null leaves the middle line alone. */
export function drawWaveform(canvas: HTMLCanvasElement, peaks: PeakEnvelopes | null, gain: number): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  const density = devicePixelRatio || 1;
  // Setting the size also clears the canvas and resets its pen, so the scale below doesn't add up
  // from one drawing to the next.
  canvas.width = width * density;
  canvas.height = height * density;
  const pen = canvas.getContext("2d");
  if (!pen) return;
  pen.scale(density, density);
  pen.lineJoin = "round";
  pen.fillStyle = pen.strokeStyle = getComputedStyle(canvas).color;
  const middle = height / 2;
  if (peaks) {
    // With a height of 100 the middle is 50, and a peak of 1 at gain 1 lands at 50 - 45 = 5.
    const line = (values: Float32Array) =>
      Array.from(values, (value, index): [number, number] => [
        (index / values.length) * width,
        middle - value * gain * middle * REACH,
      ]);
    const [upper, lower] = [line(peaks.maxPeaks), line(peaks.minPeaks)];
    pen.globalAlpha = 0.25;
    // Along the upper line and back along the lower one, so that the two enclose the area.
    pen.fill(pathOf([...upper, ...[...lower].reverse()]));
    pen.globalAlpha = 1;
    pen.lineWidth = 0.8;
    pen.stroke(pathOf(upper));
    pen.stroke(pathOf(lower));
  }
  pen.globalAlpha = 0.4;
  pen.lineWidth = 0.5;
  pen.stroke(new Path2D(`M0 ${middle}H${width}`));
}

function pathOf(points: readonly (readonly [number, number])[]): Path2D {
  const path = new Path2D();
  for (const [x, y] of points) path.lineTo(x, y);
  return path;
}
