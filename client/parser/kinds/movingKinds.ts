import type { CueKinds } from "./cueKind.ts";

/** Elements that move and change. */
export const MOVING_KINDS = {
  cueRotate: {
    words: ["rotate"],
    reserves: "always",
    form: "value first",
    animates: true,
    waitsItself: true,
    nests: true,
    follows: ["dur"],
  },
  cueScale: {
    words: ["scale", "scaleXY"],
    reserves: "always",
    form: "value first",
    animates: true,
    waitsItself: true,
    nests: true,
    follows: ["sx", "sy", "dur"],
  },
  cueTrans: {
    words: ["trans"],
    reserves: "always",
    form: "value first",
    animates: true,
    waitsItself: true,
    follows: [],
  },
  cueColor: {
    words: ["color"],
    innerWords: ["colour"],
    reserves: "called",
    form: "value first",
    animates: true,
    waitsItself: true,
    nests: true,
    follows: ["dur"],
  },
  cueO2P: {
    words: ["o2p"],
    reserves: "always",
    form: "value first",
    animates: true,
    waitsItself: true,
    nests: true,
    follows: ["dur", "rotspeed"],
  },
  cueFade: {
    words: ["fade"],
    reserves: "always",
    form: "own",
    animates: true,
    follows: ["dur", "from", "to"],
  },
  cueDraw: { words: ["draw"], reserves: "called", unwinds: true },
} as const satisfies CueKinds;
