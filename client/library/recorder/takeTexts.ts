/*
 * Puts a take and its trim into one line of text each, for people to read.
 */
import { formatChannels, formatLength, formatTime } from "../soundTexts.ts";
import type { Take } from "./capture.ts";
import type { BitDepth } from "./encodeWAV.ts";
import type { Trim } from "./trim.ts";

/** 12.4s │ wav │ 24bit │ mono in 1 │ 48kHz */
export function describeTake(
  { format, inputs }: Pick<Take, "format" | "inputs">,
  sound: Pick<AudioBuffer, "duration" | "numberOfChannels" | "sampleRate">,
  bitDepth: BitDepth,
): string {
  const { duration, numberOfChannels, sampleRate } = sound;
  // Inputs count from 0 in the data and from 1 in the text. Number drops a needless ".0", so 48000
  // reads 48kHz and 44100 reads 44.1kHz.
  return [
    formatLength(duration),
    format.label.toLowerCase(),
    `${bitDepth}bit`,
    `${formatChannels(numberOfChannels)} in ${inputs.map((input) => input + 1).join("+")}`,
    sampleRate < 1000 ? `${sampleRate}Hz` : `${Number((sampleRate / 1000).toFixed(1))}kHz`,
  ].join(" │ ");
}

export function describeTrim({ from, to }: Trim, seconds: number): string {
  // A trim holds shares, so 0.5 of 60 seconds is 0:30.0. The duration comes from the shares, not
  // from the two rounded times.
  const [begin, end] = [formatTime(from * seconds), formatTime(to * seconds)];
  return `In: ${begin}  |  Out: ${end}  |  Duration: ${((to - from) * seconds).toFixed(1)}s`;
}
