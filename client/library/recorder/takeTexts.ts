import type { Take } from "./capture.ts";
import type { BitDepth } from "./encodeWAV.ts";
import type { Trim } from "./trim.ts";

/** 0:03.5 */
export function formatTime(seconds: number): string {
  // Rounded first: 59.96 is a minute.
  const tenths = Math.round(seconds * 10);
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`;
}

export function formatLength(seconds: number): string {
  return Math.round(seconds * 10) < 600 ? `${seconds.toFixed(1)}s` : formatTime(seconds);
}

export function formatChannels(count: number): string {
  return ["", "mono", "stereo"][count] || `${count}ch`;
}

/** 12.4s │ wav │ 24bit │ mono in 1 │ 48kHz */
export function describeTake(
  { format, inputs }: Pick<Take, "format" | "inputs">,
  sound: Pick<AudioBuffer, "duration" | "numberOfChannels" | "sampleRate">,
  bitDepth: BitDepth,
): string {
  const { duration, numberOfChannels, sampleRate } = sound;
  return [
    formatLength(duration),
    format.label.toLowerCase(),
    `${bitDepth}bit`,
    `${formatChannels(numberOfChannels)} in ${inputs.map((input) => input + 1).join("+")}`,
    sampleRate < 1000 ? `${sampleRate}Hz` : `${Number((sampleRate / 1000).toFixed(1))}kHz`,
  ].join(" │ ");
}

export function describeTrim({ from, to }: Trim, seconds: number): string {
  const [begin, end] = [formatTime(from * seconds), formatTime(to * seconds)];
  return `In: ${begin}  |  Out: ${end}  |  Duration: ${((to - from) * seconds).toFixed(1)}s`;
}
