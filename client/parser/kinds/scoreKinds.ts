import type { CueKinds } from "./cueKind.ts";

/** The score and its pages. */
export const SCORE_KINDS = {
  cueNav: { words: ["nav"], reserves: "always", form: "own" },
  cuePage: { words: ["page"], reserves: "always", form: "own" },
  cuePause: { words: ["pause"], reserves: "always", form: "own" },
  cuePin: { words: ["pin"], reserves: "always", form: "own" },
  cueSpeed: { words: ["speed"], form: "own" },
  cueStop: { words: ["stop"], reserves: "always", form: "own" },
  cueRandom: { words: ["random"], reserves: "called", form: "strict" },
  /** Takes a fragment into the drawing before it is searched for cues. */
  cueUse: { words: [], innerWords: ["use"], reserves: "called", form: "strict" },
} as const satisfies CueKinds;
