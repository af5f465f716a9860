import { USUAL_LEVEL } from "../../cues/synth/ranges.ts";
import { quoteCueValue } from "../../parser/quoteCueValue.ts";
import { TOP } from "../../sound/pools/poolFolder.ts";
import { UIDS } from "./ownCue.ts";
import type { Effects, Impulse, PatternValue, Playback, Synth, TriggerConfig } from "./triggerConfig.ts";

/** What is needed of a contribution to write it as a cue. */
export interface TriggerItem {
  readonly id: string;
  readonly trigger?: TriggerConfig | null;
  /** "local": its writer alone has it. */
  readonly scope?: "local" | "shared";
  /** Who plays it; none is everybody. */
  readonly playbackClients?: readonly string[];
  readonly waveform?: { readonly displayMode?: string };
}

/** One parameter; null is left out. */
type Written = string | null;

const AUDIO_FILE = /\.(wav|aiff?|mp3|ogg|flac|webm|aac|m4a)$/i;
const WRITERS = { audio: writeAudio, audioPool: writePool, audioImpulse: writeImpulse, synth: writeSynth };

/** Writes a trigger as a cue, so that what performers place plays like any cue of the score. Empty without a source. */
export function triggerConfigToDSL(item: TriggerItem): string {
  const { trigger, playbackClients = [] } = item;
  if (!trigger || (trigger.type !== "synth" && !trigger.source?.path)) return "";
  const write = WRITERS[trigger.type];
  if (!write) {
    console.warn("[configToDSL] Unknown trigger type:", trigger.type);
    return "";
  }
  const { playback, impulse, synth } = trigger;
  const records = {
    playback: withoutGaps(playback),
    impulse: withoutGaps(impulse),
    synth: withoutGaps(synth),
  };
  const parameters = write({ ...trigger, ...records }, trigger.source?.path ?? "");
  const clients = playbackClients.map(quoteCueValue).join(", ");
  const all: Written[] = [
    ...parameters,
    isBare(item) ? "waveform:none" : null,
    `audioObjectType:"${trigger.type}"`,
    trigger.label ? `audioObjectLabel:${quoted(trigger.label)}` : null,
    clients ? `playback:[${clients}]` : null,
    `uid:${UIDS[trigger.type]}${item.id}`,
  ];
  return `${trigger.type}(${all.filter((each) => each !== null).join(", ")})`;
}

/** Whether it shows no waveform. */
export function isBare({ waveform }: TriggerItem): boolean {
  return ["hidden", "handle"].includes(waveform?.displayMode ?? "");
}

function writeAudio({ playback = {} }: TriggerConfig, path: string): Written[] {
  return [
    `src:${quoted(path)}`,
    ...sounding(playback),
    playback.toggle ? "toggle:true" : null,
    verbatimUnless(1, "poly", playback.poly),
    ...effects(playback),
    bus(playback),
  ];
}

/** How files sound, alone or out of a folder. */
function sounding(playback: Playback): Written[] {
  return [
    unless(1, "amp", playback.gain),
    pan(playback.pan, playback.panRandom),
    speed(playback),
    ...directions(playback),
    ...fades(playback),
    verbatimUnless(1, "loop", playback.loop),
  ];
}

function writePool({ playback = {} }: TriggerConfig, path: string): Written[] {
  return [
    `path:${quoted(folderOf(path))}`,
    `mode:${playback.order || "shuffle"}`,
    ...sounding(playback),
    // A pool that names no number has no limit.
    `poly:${playback.poly ?? 1}`,
    ...effects(playback),
    bus(playback),
  ];
}

function writeImpulse({ playback = {}, impulse = {} }: TriggerConfig, path: string): Written[] {
  // What an impulse leaves out, the playback says.
  const hits: Impulse = { ...playback, ...impulse };
  return [
    `path:${quoted(folderOf(path))}`,
    `rate:${impulse.rate ?? 30}`,
    (playback.order || "shuffle") === "shuffle" ? null : `mode:${playback.order}`,
    unless(0, "jitter", impulse.jitter),
    unless(1, "amp", playback.gain),
    pan(playback.pan, hits.panRandom),
    speed({ ...hits, pitch: playback.pitch ?? 1 }),
    ...directions(hits),
    ...fades(playback),
    verbatimUnless(6, "poly", hits.poly),
    lifetime(impulse),
    ...effects(playback),
    bus(playback),
  ];
}

function writeSynth({ playback = {}, synth = {} }: TriggerConfig): Written[] {
  const { a = 0.02, d = 0, s = 1, r = 0.1 } = synth.env ?? {};
  const hasEnvelope = a !== 0.02 || d !== 0 || s !== 1 || r !== 0.1;
  return [
    `wave:${synth.wave || "sine"}`,
    `freq:${patternText(synth.freq || 440)}`,
    `amp:${number(synth.amp ?? USUAL_LEVEL)}`,
    duration(synth.dur),
    unless(0, "pan", playback.pan),
    hasEnvelope ? `env:{a:${number(a)}, d:${number(d)}, s:${number(s)}, r:${number(r)}}` : null,
    ...effects(synth),
    synth.envPerStep ? "envPerStep:true" : null,
  ];
}

function duration(dur: Synth["dur"] | readonly unknown[]): Written {
  if (Array.isArray(dur)) return `dur:${endless("Pseq", dur.map(String))}`;
  if (typeof dur === "object" && dur) return `dur:${patternText(dur)}`;
  return Number(dur) > 0 ? `dur:${number(dur)}` : null;
}

/** A pitch or a duration as cues write it: patterns and chords lie in one another to any depth. */
export function patternText(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(patternText).join(", ")}]`;
  if (!isPattern(value)) return String(value);
  return endless(value.name || "Pseq", (value.values ?? []).map(patternText));
}

/** A number at the end of a pattern would count its rounds, and never be heard. */
function endless(name: string, values: readonly string[]): string {
  const isCount = values.length > 1 && Number.isFinite(Number(values.at(-1)));
  return `${name}(${[...values, ...(isCount ? ["inf"] : [])].join(", ")})`;
}

function isPattern(value: unknown): value is PatternValue {
  return typeof value === "object" && value !== null && "type" in value && value.type === "pattern";
}

function pan(base = 0, spread = 0): Written {
  if (!(spread > 0)) return unless(0, "pan", base);
  return `pan:rand(${number(Math.max(-1, base - spread))}, ${number(Math.min(1, base + spread))})`;
}

function speed(playback: Playback): Written {
  const { pitchMode = "none", pitchMin = 0.8, pitchMax = 1.2, pitchValues = [1], pitch = 1 } = playback;
  const { reverse, bidirectional, pitchPattern = "Prand" } = playback;
  if ((playback.pitchRandom ?? 0) > 0 && pitchMode === "none") return speedAround(pitch, playback);
  if (pitchMode === "range") {
    if (bidirectional) return `speed:birand(${number(pitchMin)}, ${number(pitchMax)})`;
    const [low, high] = reverse ? [-pitchMax, -pitchMin] : [pitchMin, pitchMax];
    return `speed:rand(${number(low)}, ${number(high)})`;
  }
  if (pitchMode === "pattern") {
    const backwards = pitchValues.map((value) => -value);
    const values = bidirectional ? [...backwards, ...pitchValues] : reverse ? backwards : pitchValues;
    return `speed:${endless(pitchPattern, values.map(number))}`;
  }
  return unless(1, "speed", reverse ? -pitch : pitch);
}

/** Speeds up to so far around one. */
function speedAround(base: number, { pitchRandom: spread = 0, reverse, bidirectional }: Impulse): Written {
  if (!(spread > 0)) return unless(1, "speed", reverse ? -base : base);
  const slowest = Math.max(0.01, base - spread);
  const widest = Math.max(0.01, base + spread - 1);
  const [low, high] = bidirectional
    ? [-widest, widest]
    : reverse
      ? [-(base + spread), -slowest]
      : [slowest, base + spread];
  return `speed:rand(${number(low)}, ${number(high)})`;
}

function directions({ reverse, bidirectional }: Impulse): Written[] {
  return [reverse ? "reverse:true" : null, bidirectional ? "bidirectional:true" : null];
}

function fades({ fadeIn = 0, fadeOut = 0 }: Playback): Written[] {
  return [fadeIn > 0 ? `fadeIn:${number(fadeIn)}` : null, fadeOut > 0 ? `fadeOut:${number(fadeOut)}` : null];
}

function lifetime({ lifespanMode, lifespan }: Impulse): Written {
  if (lifespanMode === "gate") return "lifetime:region";
  return lifespanMode === "fixed" && typeof lifespan === "number" ? `lifetime:${number(lifespan)}` : null;
}

function bus({ outputBus }: Playback): Written {
  return outputBus ? `outputBus:${quoted(outputBus)}` : null;
}

function effects({ filter, delay, reverb }: Effects): Written[] {
  return [
    filter
      ? `filter:{type:${filter.type || "lowpass"}, freq:${filter.freq ?? 1200}, q:${number(filter.q ?? Math.SQRT1_2)}}`
      : null,
    delay
      ? `delay:{time:${number(delay.time ?? 0.25)}, fb:${number(delay.fb ?? 0.25)}, mix:${number(delay.mix ?? 0.2)}}`
      : null,
    reverb
      ? `reverb:{mix:${number(reverb.mix ?? 0.2)}, time:${number(reverb.time ?? 1.8)}, damp:${reverb.damp ?? 1800}}`
      : null,
  ];
}

function unless(usual: number, name: string, value: number | null = usual): Written {
  return Number(value ?? usual) === usual ? null : `${name}:${number(value)}`;
}

function verbatimUnless(usual: number, name: string, value: number | null = usual): Written {
  return (value ?? usual) === usual ? null : `${name}:${value}`;
}

/** Three decimals, without the zeros at their end. */
function number(value: unknown): string {
  return String(Number(Number(value).toFixed(3)) + 0);
}

/** Paths and labels; only plain words go without quotation marks, and not those that the cue language knows. */
function quoted(text: string): string {
  const written = quoteCueValue(text);
  return written === text && /\W/.test(text) ? `"${text}"` : written;
}

/** Pools and impulses play a folder: that of the file, where a file was chosen. */
function folderOf(path: string): string {
  return AUDIO_FILE.test(path) ? path.split("/").slice(0, -1).join("/") || TOP : path;
}

/** Editors and old files write null for what is not set. */
function withoutGaps<Fields extends object>(fields: Fields | null | undefined): Partial<Fields> {
  return Object.fromEntries(
    Object.entries(fields ?? {}).filter(([, value]) => value !== undefined && value !== null),
  ) as Partial<Fields>;
}
