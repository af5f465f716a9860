import type { ScoreEvent } from "../../common/scoreEvent.ts";
import type { CueArg, CueValue } from "../parser/ast.ts";
import { lastOfEach } from "../parser/cueParameter.ts";
import type { MovingType, ParameterOf } from "../parser/kinds/cueKinds.ts";
import { isRandomised } from "../parser/randomValues.ts";
import { type ArmState, type InitialLook, readInit } from "./arming/armRules.ts";
import type { Run, RunPlace } from "./run.ts";

/** The arguments of all cues that move or change their element, and of a fade. */
export type MovingArgs = readonly CueArg<CueValue, ParameterOf<MovingType | "cueFade">>[];

/** What is known of one animation: what its cue says, and how it stands. Each registration has one of its own. */
export interface AnimCfg extends WrittenCfg, InitialLook, Course {
  /** Names it in the registry, in the room, on the signal bus and in OSC. */
  readonly uid: string;
  /** "rotate" for a `rotate(…)`. */
  readonly kind: string;
  /** The mode of a kind that moves in several, such as "sequence". */
  readonly mode: string;
  /** The cue has fired; false for what was read with the score. */
  readonly fromCueTrigger: boolean;
  /** It starts with the score: nothing fires it first. */
  readonly startsWithScore: boolean;
  /** The performers' handle on it; null for none. */
  readonly label: LabelStyle | null;
  /** Where on the element its OSC address is shown; left out, nowhere. */
  readonly valueAt?: "center" | "bbox" | "path" | undefined;
  /** A performer has switched its OSC on or off; undefined while nobody has. */
  _oscEnabled?: boolean;
  /** When somebody last did so, or outside software set its speed, in ms of the page's monotonic clock. */
  tunedAt?: number;

  /** Of a move: its waypoints. */
  readonly to?: CueValue;
  /** Of a move: some of them lie anywhere in its group. */
  readonly isScattered?: boolean;
  /** Of a path motion: the id of its path. */
  readonly path?: string;

  /** Starts it at once, or lets it join where others have it. */
  readonly _start: (at?: RunPlace) => void;
  /** Ends its run and puts the element back to how it waited. */
  readonly _reset: () => void;
  /** Seconds for one round, or for one step of a list. */
  dur?: number;
  /** A signal, or the page that leads the room, has it run so many times as fast. */
  speedMultiplier: number;
  /** Progress 0..1, by which pages compare where they stand; undefined before the first frame of a run. */
  _currentT?: number;
  /** The phase 0..1 from which it will go on, for one that a performer has moved while it was paused. */
  _resumeT?: number | undefined;
}

/** How an animation stands. `course.ts` alone writes it: all others tell that file what has happened. */
export interface Course {
  readonly _armState: ArmState;
  /** What moves now, or stands where a stop has ended it; null before the first start, and after a reset. */
  readonly _anim: Run | null;
  /** A stop or a reset has ended its run. */
  readonly _stopped: boolean;
  /** When it last began from its beginning, in ms of the page's monotonic clock. */
  readonly _begunAt: number;
  /** What has begun it on all screens. */
  readonly _event: ScoreEvent | undefined;
  /** Its cue has come by. When the playhead returns to before it, that is taken back. */
  readonly _isMet: boolean;
  /** What waits out of sight has appeared. */
  readonly _fadeInTriggered: boolean;
  /** Only its author has begun it, to try its cue. */
  readonly _isTried: boolean;
  /** Since when it rests because nobody sees it, in ms of the page's monotonic clock. */
  readonly _restsSince: number | undefined;
}

export interface LabelStyle {
  readonly anchorMode: "pathStart" | "pathMidPoint" | "object" | "center";
  readonly color: string;
  readonly sizeMode: "fixed" | "follow" | "rotate40" | "ring40" | "scale40";
  /** There is one as soon as the animation sends OSC; other kinds have one for what performers can do with it. */
  readonly marksOsc?: true;
}

/** What all cues can say that move or change their element. */
export interface WrittenCfg {
  /** "auto", "playhead", "click" and so on, or the uid of an object that starts it by passing over it. */
  readonly trig: string;
  /** How it looks before it starts, as written: "hide", "armed", `fadein(2)`. */
  readonly init: CueValue;
  /** Seconds between its cue and its start. */
  readonly start: number;
  /** False: each page runs it for itself, as its author does who tries it. */
  readonly sync: boolean;
  readonly oscAddr: string | null;
  /** Above 0, each value is sent as OSC. Performers switch it as well. */
  osc: number;
  /** What performers can switch on its label. */
  readonly oscToggle: boolean;
  readonly toggleStates: readonly string[] | null;
  readonly toggleColors: readonly string[] | null;
  readonly onToggle: string | null;
  readonly astArgs: MovingArgs;
}

export function readCommonArguments(astArgs: MovingArgs): WrittenCfg & InitialLook {
  const { trig, init = "show", tdelay, sync, onToggle, ontoggle = onToggle, ...args } = lastOfEach(astArgs);
  const word = typeof trig === "string" ? trig.trim().toLowerCase() || "auto" : "auto";
  return {
    ...readInit(init ?? "show", word),
    trig: word,
    init,
    astArgs,
    start: Math.max(0, Number(tdelay) || 0),
    // Random values are drawn by each page for itself.
    sync: sync === undefined ? !astArgs.some(({ value }) => isRandomised(value)) : !isOff(sync),
    osc: readSwitch(args["osc"]),
    oscAddr: readText(args["oscaddr"] ?? args["oscAddr"]),
    oscToggle: ["true", "1"].includes(String(args["oscToggle"] ?? args["osctoggle"])),
    toggleStates: readWords(args["toggleStates"] ?? args["togglestates"]),
    toggleColors: readWords(args["toggleColors"] ?? args["togglecolors"]),
    onToggle: readText(ontoggle),
  };
}

/** True while its values go out. Where two taps switch that, they begin it; with states to step through, the cue says so. */
export function isOscEnabled(
  cfg: Pick<AnimCfg, "_oscEnabled" | "osc" | "oscToggle" | "toggleStates">,
): boolean {
  if (cfg.toggleStates) return cfg.osc > 0;
  return cfg._oscEnabled ?? (cfg.osc > 0 && !cfg.oscToggle);
}

function readSwitch(value: CueValue | undefined): number {
  if (value === true || String(value).toLowerCase() === "true") return 1;
  return Number(value) || 0;
}

function isOff(value: CueValue): boolean {
  return value === false || value === 0 || value === "false" || value === "0";
}

function readText(value: CueValue | undefined): string | null {
  return typeof value === "string" ? value.trim() || null : null;
}

/** `[idle, claimed]`, also where it was written in quotes. */
function readWords(value: CueValue | undefined): readonly string[] | null {
  if (value === undefined || value === null) return null;
  const items = Array.isArray(value) ? value : String(value).replace(/[[\]]/g, "").split(",");
  const words = items.map((item) => String(item).trim()).filter((word) => word !== "");
  return words.length > 0 ? words : null;
}
