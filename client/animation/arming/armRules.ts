import { within01 } from "../../../common/within01.ts";
import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";

/** Where an animation stands between its performers and its cue. */
export type ArmState =
  /** Waits, unseen, for its cue. */
  | "registered"
  /** Waits for a performer's hand. */
  | "armed"
  | "running"
  /** A performer has paused it. */
  | "paused"
  /** A stop or a reset has ended what no performer has in hand. */
  | "idle";

export type ArmEvent =
  /** Its cue has fired. */
  | "cue"
  /** A performer has hit it. */
  | "hit"
  /** Another page says how it stands there. */
  | "running"
  | "paused"
  /** A stop has ended it, for everybody. */
  | "ended";

const STEPS: Readonly<Record<ArmState, Partial<Record<ArmEvent, ArmState>>>> = {
  registered: { cue: "armed", running: "running" },
  armed: { hit: "running", running: "running" },
  running: { hit: "paused", paused: "paused", ended: "armed" },
  paused: { hit: "running", running: "running", ended: "armed" },
  idle: {},
};

/** What becomes of an armed animation; undefined when it stays as it is. */
export function nextArmState(state: ArmState, event: ArmEvent): ArmState | undefined {
  return STEPS[state][event];
}

/** How an element looks before its start, and who starts it. */
export interface InitialLook {
  /** Performers start, pause and resume it. */
  readonly _armed: boolean;
  /** How it stands until something happens to it. */
  readonly _waitsAs: ArmState;
  /** Opacity 0..1 while it waits, and while it runs; null for as it was drawn. */
  readonly _armOpacity: number | null;
  readonly _runOpacity: number | null;
  /** Seconds in which it takes on that look. */
  readonly _armFade: number;
  /** Seconds in which it appears at its start; undefined unless it fades in. */
  readonly _fadeIn?: number;
}

const ARMED_OPACITY = 0.7;
const ARMED_FADE = 0.3;
const GHOST_OPACITY = 0.3;
const UNSEEN: InitialLook = {
  _armed: false,
  _waitsAs: "registered",
  _armOpacity: 0,
  _runOpacity: null,
  _armFade: 0,
};

/** Reads `init:`, a word or `armed(opacity, fade)` or `fadein(seconds)`. Whatever else it says means "show". */
export function readInit(init: CueValue, trig: string): InitialLook {
  const { name, numbers } = readCall(init);
  const [first = Number.NaN, second = Number.NaN] = numbers;
  switch (name) {
    case "armed()":
    case "armed": {
      // Its cue need not come by first.
      const isReady = trig === "auto" || trig === "osc";
      return {
        _armed: true,
        _waitsAs: isReady ? "armed" : "registered",
        _armOpacity: Number.isNaN(first) ? ARMED_OPACITY : within01(first),
        _runOpacity: null,
        _armFade: Number.isNaN(second) ? ARMED_FADE : second,
      };
    }
    case "fadein()":
      return {
        ...UNSEEN,
        _fadeIn: numbers.length === 0 ? 1 : first || 0,
      };
    case "hide":
      return { ...UNSEEN };
    case "ghost":
      return { ...UNSEEN, _waitsAs: "armed", _armOpacity: GHOST_OPACITY, _runOpacity: GHOST_OPACITY };
    default:
      return { ...UNSEEN, _waitsAs: "running", _armOpacity: null };
  }
}

/** A call's name ends in "()". */
function readCall(init: CueValue): { name: string; numbers: readonly number[] } {
  if (isNode(init, "funcCall")) return { name: `${init.name}()`, numbers: init.args.map(Number) };
  return { name: String(init), numbers: [] };
}
