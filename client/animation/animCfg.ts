import type { CueArg, CueValue } from "../parser/ast.ts";
import type { Run } from "./run.ts";

/** What is known of one animation: what its cue says, and how it stands. Each registration has one of its own. */
export interface AnimCfg {
  /** Names it in the registry, in the room, on the signal bus and in OSC. */
  readonly uid: string;
  /** "rotate" for a `rotate(…)`. */
  readonly kind: string;
  /** Which of a kind's ways to move it takes, such as "sequence". */
  readonly mode: string;
  /** "auto", "playhead", "click" and so on, or the uid of an object that starts it by passing over it. */
  readonly trig: string;
  /** How it looks before it starts, as written: "hide", "armed", `fadein(2)`. */
  readonly init: CueValue;
  /** Seconds between its cue and its start. */
  readonly start: number;
  /** False: each page runs it for itself. */
  readonly sync: boolean;
  readonly astArgs: readonly CueArg[];
  /** The cue has fired; false for what was read with the score. */
  readonly fromCueTrigger: boolean;
  readonly oscAddr: string | null;
  /** Above 0, each value is sent as OSC. */
  osc: number;

  /** What performers can switch on its label. */
  readonly oscToggle: boolean;
  readonly toggleStates: readonly string[] | null;
  readonly toggleColors: readonly string[] | null;
  readonly onToggle: string | null;
  /** A performer has switched its OSC on or off; undefined while nobody has. */
  _oscEnabled?: boolean;

  /** Of a move: its waypoints. */
  readonly to?: CueValue;
  /** Of a path motion: the id of its path. */
  readonly path?: string;

  /** What moves now; null before the first start. */
  _anim: Run | null;
  /** Seconds for one round, or for one step of a list. */
  dur?: number;
  /** A signal, or the page that leads the room, has it run so many times as fast. */
  speedMultiplier: number;
  /** Progress 0..1, by which pages compare where they stand; undefined before the first frame of a run. */
  _currentT?: number;
  /** A reset has ended the run: whoever has paused it may not let it go on. */
  _stopped: boolean;
}

/** True while its values go out: as a performer has switched it, else as its cue says. */
export function isOscEnabled(cfg: Pick<AnimCfg, "_oscEnabled" | "osc">): boolean {
  return cfg._oscEnabled ?? cfg.osc > 0;
}
