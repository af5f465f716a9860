import type { CueKinds } from "./cueKind.ts";

/** To the outside, and from there. */
export const OUTER_KINDS = {
  cueOsc: { words: ["osc"], reserves: "always", form: "own", meets: "region", follows: [] },
  cueMidi: { words: ["midi"], reserves: "always", meets: "region" },
  cueOscOut: { words: ["oscOut"] },
  oscCtrl: { words: ["oscCtrl"], reserves: "always" },
  oscCtrlNode: { words: [], innerWords: ["oscCtrlNode"], reserves: "always" },
  cueControlXY: { words: ["controlXY"], reserves: "always" },
  cueExt: { words: ["ext"], reserves: "always" },
} as const satisfies CueKinds;
