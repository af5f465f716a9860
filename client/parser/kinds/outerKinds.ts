import { type CueKinds, consistent } from "./cueKind.ts";
import { ENTERED, startedBy } from "./families.ts";
import { quiet } from "./parameter.ts";
import { ADDRESS, COUNT, DRAWN, NAME, SECONDS, SHAPE, SHARE, SWITCH, TEXT, VALUE } from "./usualValues.ts";

/** What an element looks like, as a number from 0 to 1. */
const SEEN = [
  "x",
  "y",
  "width",
  "height",
  "area",
  "aspect",
  "size",
  "scale",
  "rotation",
  "opacity",
  "fill",
] as const;
const MIDI = { number: { from: 0, to: 127 } } as const;

/** To the outside, and from there. */
export const OUTER_KINDS = consistent({
  cueOsc: {
    words: ["osc"],
    reserves: "always",
    form: "own",
    meets: "region",
    isForAll: false,
    needs: ["addr"],
    parameters: {
      ...ENTERED,
      addr: ADDRESS,
      pitch: { number: {}, words: ["y"], calls: ["midi", "hz", "deg"], forms: DRAWN },
      amp: { ...SHARE, forms: DRAWN },
      dur: { ...SECONDS, forms: DRAWN },
      gate: { ...SHARE, forms: DRAWN },
      root: { number: {}, forms: DRAWN },
      flash: { number: { from: 0 } },
      flashdur: { ...SECONDS, needs: "flash" },
      ...quiet({
        size: { words: SEEN },
        env: { words: SEEN },
        width: { words: SEEN },
        density: { words: SEEN },
      }),
    },
  },
  cueMidi: {
    words: ["midi"],
    reserves: "always",
    meets: "region",
    isForAll: false,
    parameters: {
      ...ENTERED,
      trig: startedBy("click"),
      note: MIDI,
      lo: MIDI,
      hi: MIDI,
      vel: { ...MIDI, words: ["size", "x", "y"] },
      dur: SECONDS,
      ch: { number: { from: 1, to: 16 }, otherNames: ["channel"] },
      gate: SWITCH,
      /** A note, or `y-36-84` with both ends of what the window spans. */
      ...quiet({ pitch: { ...MIDI, text: "any" } }),
    },
  },
  cueOscOut: {
    words: ["oscOut"],
    isForAll: false,
    takesOthers: VALUE,
    needs: ["addr"],
    parameters: { addr: ADDRESS, ...quiet({ uid: NAME }) },
  },
  oscCtrl: {
    words: ["oscCtrl"],
    reserves: "always",
    isForAll: false,
    needs: ["addr"],
    parameters: {
      uid: NAME,
      addr: ADDRESS,
      min: { number: {} },
      max: { number: {} },
      mode: { words: ["event", "continuous"], anyCase: true, text: "any" },
    },
  },
  oscCtrlNode: {
    words: [],
    isForAll: false,
    innerWords: ["oscCtrlNode"],
    reserves: "always",
    parameters: {},
  },
  cueControlXY: {
    words: ["controlXY"],
    reserves: "always",
    isForAll: false,
    needs: ["touchpt", "handle"],
    parameters: {
      uid: NAME,
      touchpt: { ...SHAPE, forms: ["list"] },
      bounds: { ...SHAPE, words: ["self"] },
      handle: { ...SHAPE, forms: ["list"] },
      label: { words: ["true", "false"] },
      /** A number is the least time between two messages. */
      osc: { words: ["true", "false"], number: { unit: "ms", from: 0 } },
      oscAddr: ADDRESS,
      launcher: { ...COUNT, words: ["false"], otherWords: ["true"] },
      banks: COUNT,
      hmode: {
        words: ["limited", "continuous"],
        otherWords: ["none", "off", "false", "0"],
        anyCase: true,
        forms: ["list"],
        needs: "handle",
      },
      rotRange: { number: { unit: "degrees", from: 0, to: 360 }, needs: "handle" },
    },
  },
  cueExt: {
    words: ["ext"],
    reserves: "always",
    isForAll: false,
    takesOthers: TEXT,
    needs: ["fn"],
    parameters: {
      fn: { ...TEXT, otherNames: ["function"] },
      /** Any other word is the name of an event of the window. */
      on: {
        words: ["load", "click", "play", "stop"],
        otherWords: ["select"],
        text: "any",
        otherNames: ["trigger"],
      },
    },
  },
} as const satisfies CueKinds);
