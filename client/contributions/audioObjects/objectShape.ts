import { RANGES, USUAL_LEVEL, within } from "../../cues/synth/ranges.ts";
import { NOBODY } from "../../engine/roles.ts";
import { handyUnit, ofHandyUnits } from "../handyUnit.ts";
import type { TriggerItem } from "../triggers/triggerConfigToDSL.ts";
import type { AudioObject, DisplayMode } from "./audioObjects.ts";

/** What follows from an audio object before anything is drawn: its cue, its size, and what is said of it. */

/** World units */
export interface Size {
  readonly width: number;
  readonly height: number;
}

/** Handy units */
const EXTENT = 400;
const HEIGHT = 120;
const WAVEFORM_WIDTH = 100;
const HANDLE_HEIGHT = 24;
const HIDDEN_HEIGHT = 20;

export function displayModeOf({ waveform }: AudioObject): DisplayMode {
  return waveform?.displayMode || (waveform?.show === false ? "hidden" : "waveform");
}

export const usualExtent = (): number => ofHandyUnits(EXTENT);

/** For how long the playhead is in it, from its left edge. */
export function extentOf({ placement }: AudioObject): number {
  return placement?.extent || usualExtent();
}

export function sizeOf(object: AudioObject): Size {
  const { waveform } = object;
  const height = waveform?.height || HEIGHT * handyUnit();
  switch (displayModeOf(object)) {
    case "waveform-line":
      return { width: waveform?.waveformWidth || WAVEFORM_WIDTH * handyUnit(), height };
    case "waveform":
      return { width: extentOf(object), height };
    case "handle":
      return { width: extentOf(object), height: HANDLE_HEIGHT * handyUnit() };
    default:
      return { width: extentOf(object), height: HIDDEN_HEIGHT * handyUnit() };
  }
}

/** The object as its cue is written from it. */
export function triggerItemOf(object: AudioObject): TriggerItem {
  return { ...object, waveform: { displayMode: displayModeOf(object) } };
}

/** A line says how far it reaches, in place of its box or beyond it. */
export function hasLine(object: AudioObject): boolean {
  const { waveform, trigger } = object;
  const mode = displayModeOf(object);
  const isLineAlone = mode === "handle" && waveform?.extentStyle !== "box" && !trigger.playheadTrigger;
  return mode === "waveform-line" || isLineAlone;
}

/** Synths have a colour for what they play: a chord, a pattern or one tone. Null for files, each of which has its own. */
export function synthColorOf({ trigger }: AudioObject): string | null {
  if (trigger.type !== "synth") return null;
  const freq = trigger.synth?.freq;
  if (Array.isArray(freq)) return freq.length > 1 ? "#6699ff" : "#33aa66";
  return typeof freq === "object" && freq && "name" in freq ? "#ff9933" : "#33aa66";
}

export function gainOf({ trigger: { type, playback, synth } }: AudioObject): number {
  return type === "synth" ? within(RANGES.level, synth?.amp ?? USUAL_LEVEL) : (playback?.gain ?? 1);
}

/** How far its fader goes: a synth at the level of a file would be far too loud. */
export function mostGainOf({ trigger: { type } }: AudioObject): number {
  return type === "synth" ? RANGES.level[1] : 1;
}

export function nameOf({ trigger: { type = "audio", label, source } }: AudioObject): string {
  const name = label ? `${type} [${label.toUpperCase()}]` : type;
  return source?.path ? `${name} - ${fileNameIn(source.path)}` : name;
}

export function fileNameIn(path: string): string {
  return path.split("/").at(-1) || path;
}

/** What is shown under a resting pointer, line by line. */
export function hoverTextOf({ trigger, playbackClients = [], scope }: AudioObject): string {
  const { type = "audio", label, source, synth, playback } = trigger;
  const lines = [label ? `${type} [${label}]` : type];
  if (source?.path) lines.push(fileNameIn(source.path));
  if (type === "synth" && synth) {
    if (synth.wave) lines.push(`wave: ${synth.wave}`);
    if (synth.freq) lines.push(`freq: ${tonesIn(synth.freq)}`);
  }
  if ((playback?.gain ?? 1) !== 1) lines.push(`gain: ${playback?.gain}`);
  if ((playback?.pan ?? 0) !== 0) lines.push(`pan: ${playback?.pan}`);
  if (playbackClients.includes(NOBODY)) lines.push("MUTE");
  else if (playbackClients.length > 0) lines.push(`target: ${playbackClients.join(", ")}`);
  if (scope) lines.push(`scope: ${scope}`);
  return lines.join("\n");
}

function tonesIn(freq: unknown): string {
  if (Array.isArray(freq)) return `chord[${freq.join(",")}]`;
  if (typeof freq !== "object" || !freq || !("values" in freq)) return String(freq);
  return `${"name" in freq ? freq.name : ""}(${[freq.values].flat().join(", ")})`;
}
