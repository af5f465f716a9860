/** What is heard at each position 0..1 of a control, so that equal movements make equal differences. */

export const toLevel = (t: number, min = 0, max = 1): number => min + t * t * (max - min);
export const fromLevel = (level: number, max = 1): number => Math.sqrt(Math.max(0, level) / max);

/** 20 Hz to 20 kHz. */
export const toFrequency = (t: number): number => 20 * 1000 ** t;
export const fromFrequency = (hertz: number): number => Math.log(hertz / 20) / Math.log(1000);

export const toResonance = (t: number): number => 0.5 + 11.5 * t;
export const fromResonance = (q: number): number => (q - 0.5) / 11.5;

export const toPan = (t: number): number => (t - 0.5) * 2;

/** More of an echo or a reverb than this covers the sound itself. */
export const MOST_SENT = 0.6;
