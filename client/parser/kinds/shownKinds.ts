import type { CueKinds } from "./cueKind.ts";

/** What is seen on the score and over it. */
export const SHOWN_KINDS = {
  cueImage: { words: ["image"], media: true, unwinds: true },
  cueVideo: {
    words: ["video"],
    reserves: "always",
    form: "own",
    media: true,
    follows: ["opacity", "speed"],
  },
  cueText: { words: ["text"], reserves: "always", follows: ["speed"] },
  cueNotation: { words: ["notation"], reserves: "always", form: "own", follows: [] },
  cueDisplay: { words: ["display"] },
  cueZoom: { words: ["zoom"], reserves: "called" },
  cueUi: {
    words: ["ui"],
    reserves: "always",
    form: "own",
    follows: ["opacity", "scale", "x", "y", "rotate", "dur"],
  },
  cueButton: { words: ["button"], reserves: "always", form: "own" },
  cueStopwatch: { words: ["stopwatch"], reserves: "always", form: "strict" },
} as const satisfies CueKinds;
