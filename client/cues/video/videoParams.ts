import { isOscRef, isSignalRef } from "../../control/paramBinding.ts";
import type { CueOf, CueValue } from "../../parser/ast.ts";
import type { ParameterOf } from "../../parser/kinds/cueKinds.ts";
import { readSteps, type Steps } from "./steps.ts";

export interface VideoParams {
  /** The file's name as the cue has it. */
  readonly file: string;
  /** Another cue with the same file and target starts the same video again. */
  readonly key: string;
  readonly uid: string | null;
  readonly isNew: boolean;

  readonly target: string | null;
  readonly location: "fixed" | "scroll" | "on the screen";
  readonly isFullscreen: boolean;
  /** For style sheets alone. */
  readonly isNamedFullscreen: boolean;
  readonly width: number;
  readonly height: number;
  readonly isCentred: boolean;
  readonly offsetX: number;
  readonly offsetY: number;
  readonly follows: boolean;

  readonly fit: "cover" | "fill" | "contain";
  readonly isBehind: boolean;
  readonly opacity: number;
  /** The signals that these follow; null for a plain value. */
  readonly followed: { readonly opacity: CueValue; readonly speed: CueValue };
  readonly hasSound: boolean;
  readonly hasControls: boolean;
  readonly isClickable: boolean;
  readonly hasBackdrop: boolean;
  /** "shy": nobody asked for it, and it soon fades. */
  readonly closeButton: "shown" | "shy" | "none";

  /** Seconds into the file. */
  readonly start: Steps;
  /** Seconds of the file that a grain lasts; 0 until its end. */
  readonly grain: Steps;
  readonly speed: Steps;
  readonly isInGrains: boolean;
  /** How often the file or its grains are played. */
  readonly times: number;
  /** Seconds. */
  readonly out: number;
  readonly hold: number;
  readonly fadeIn: number;
  readonly fadeOut: number;
}

/** Null, with a word on the console, for a cue that names no file. */
export function readVideoParams({ params }: CueOf<"cueVideo">): VideoParams | null {
  // A script may have built the tree.
  if (!params) {
    console.error("[cueVideo] Missing AST params.");
    return null;
  }
  const file = textOf(params["file"]) || textOf(params["src"]);
  if (!file) {
    console.error("[cueVideo] Missing required 'file' parameter (or src:).");
    return null;
  }
  type Name = ParameterOf<"cueVideo">;
  const number = (name: Name) => numberOf(params[name]);
  const word = (name: Name) => textOf(params[name]).toLowerCase();
  const isOn = (name: Name) => ON.has(params[name]) || params[name] === true;

  const target = textOf(params["target"]) || null;
  const location = params["location"];
  const isFullscreen = FULLSCREEN.has(word("size"));
  const start = readSteps(params["in"], 0);
  const grain = readSteps(params["seg"], 0);
  const speed = readSteps(params["speed"], 1);
  const sound = params["audio"] ?? params["sound"];
  return {
    file,
    key: `${file}_${target ?? "none"}`,
    uid: textOf(params["uid"]) || null,
    isNew: ON.has(params["new"]),
    target,
    location: location === "fixed" || location === "scroll" ? location : "on the screen",
    isFullscreen,
    isNamedFullscreen: FULLSCREEN.has(word("vsize")),
    ...readSize(word("size"), number("w") || 320, number("h") || 180),
    isCentred: isOn("center"),
    offsetX: number("offsetX"),
    offsetY: number("offsetY"),
    follows: isOn("follow"),
    fit: FITS.get(word("fit")) ?? "contain",
    isBehind: BEHIND.has(word("layer")),
    opacity: number("opacity") || 1,
    followed: { opacity: signalIn(params["opacity"]), speed: signalIn(params["speed"]) },
    hasSound: ON.has(sound) || sound === true || sound === "true",
    hasControls: isOn("controls"),
    isClickable: ON.has(params["clickable"]),
    hasBackdrop: isOn("backdrop"),
    closeButton: readCloseButton(params["closeBtn"], isFullscreen || isOn("controls")),
    start,
    grain,
    speed,
    isInGrains: grain.first > 0 || start.isVaried || speed.isVaried,
    times: params["loop"] === 0 || params["loop"] === "0" ? Infinity : number("loop") || 1,
    out: number("out"),
    hold: number("hold"),
    fadeIn: number("fadeIn"),
    fadeOut: Math.max(0, number("fadeOut")),
  };
}

const ON: ReadonlySet<unknown> = new Set([1, "1"]);
const OFF: ReadonlySet<unknown> = new Set([0, "0", false]);
const FULLSCREEN: ReadonlySet<string> = new Set(["fs", "fullscreen"]);
const BEHIND: ReadonlySet<string> = new Set(["back", "behind", "background"]);
const FITS: ReadonlyMap<string, VideoParams["fit"]> = new Map([
  ["cover", "cover"],
  ["fill", "fill"],
  ["stretch", "fill"],
]);

/** A film that no press on its picture ends has a button unless the cue says no. */
function readCloseButton(written: CueValue | undefined, isNeeded: boolean): VideoParams["closeButton"] {
  if (ON.has(written) || written === true) return "shown";
  return isNeeded && !OFF.has(written) ? "shy" : "none";
}

/** `size:640x360` gives both sides, `size:640` the width. */
function readSize(size: string, width: number, height: number): { width: number; height: number } {
  const [across = 0, down = 0] = size.split("x").map(numberOf);
  return { width: across > 0 ? across : width, height: down > 0 ? down : height };
}

function signalIn(value: CueValue | undefined): CueValue {
  return isSignalRef(value) || isOscRef(value) ? value : null;
}

function textOf(value: CueValue | undefined): string {
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}

/** 0 for what is no number, such as a signal that the parameter follows. */
function numberOf(value: CueValue | undefined): number {
  const number = typeof value === "object" ? 0 : Number(value);
  return Number.isFinite(number) ? number : 0;
}
