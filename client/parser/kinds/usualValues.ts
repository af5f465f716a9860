/** Values that parameters of many kinds of cue take. */
import type { Parameter, ValueForm } from "./parameter.ts";

/** Wherever single values follow one another. */
export const STEPS: readonly ValueForm[] = ["list", "pattern", "random"];
export const DRAWN: readonly ValueForm[] = ["random"];

export const SECONDS: Parameter = { number: { unit: "s", from: 0 } };
export const PIXELS: Parameter = { number: { unit: "px" } };
export const UNITS: Parameter = { number: { unit: "units", from: 0 } };
export const DEGREES: Parameter = { number: { unit: "degrees" } };
/** An opacity, a loudness, a place on a line. */
export const SHARE: Parameter = { number: { from: 0, to: 1 } };
export const COUNT: Parameter = { number: { from: 0 } };
/** How often: 0 is for ever. */
export const TIMES: Parameter = { ...COUNT, words: ["inf"] };

export const SWITCH: Parameter = { words: ["1", "0"], otherWords: ["true", "false"] };
export const TRUE_OR_FALSE: Parameter = { words: ["true", "false"], otherWords: ["1", "0"] };
/** Where 1 and 0 say nothing. */
export const ONLY_TRUE: Parameter = { words: ["true", "false"] };
/** Where `true` says nothing. */
export const ONLY_ONE: Parameter = { words: ["1", "0"] };

/** Whether values go out as OSC. Any number above 0 does as well as 1. */
export const SENDING = { ...SWITCH, anyCase: true, number: { from: 0 } } as const satisfies Parameter;
/** Whether values go out as OSC; a number above 1 is the least time between two messages. */
export const STREAMING = { ...SENDING, number: { unit: "ms", from: 0 } } as const satisfies Parameter;

export const NAME: Parameter = { text: "name" };
export const SHAPE: Parameter = { text: "shape" };
export const LINE: Parameter = { text: "line" };
export const CUE: Parameter = { text: "cue" };
export const EASE: Parameter = { text: "ease" };
export const COLOUR: Parameter = { text: "colour" };
export const TEXT: Parameter = { text: "any" };
/** A value of a signal, or one that stays. */
export const VALUE: Parameter = { calls: ["follow"], number: {} };
export const ADDRESS: Parameter = { text: "address" };
/** Where either spelling does. */
export const OSC_ADDRESS = { ...ADDRESS, otherNames: ["oscAddr"] } as const satisfies Parameter;
