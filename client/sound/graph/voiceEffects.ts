import { isRecord } from "../../../common/isRecord.ts";
import type { CueValue } from "../../parser/ast.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import type { GraphPart } from "./build.ts";
import { impulseResponseOf } from "./impulseResponse.ts";

/** The filter, the delay and the reverb that a cue gives each of its voices: `delay:{time:0.3, mix:0.4}`. */
export interface EffectValues {
  readonly filter?: CueValue | undefined;
  readonly delay?: CueValue | undefined;
  readonly reverb?: CueValue | undefined;
}

export interface DelayEffect {
  readonly delay: DelayNode;
  readonly fbGain: GainNode;
  readonly wet: GainNode;
}

export interface ReverbEffect {
  readonly input: GainNode;
  readonly conv: ConvolverNode;
  readonly wet: GainNode;
}

export interface VoiceEffectsChain extends GraphPart {
  readonly output: GainNode;
  readonly filter: BiquadFilterNode | null;
  readonly delay: DelayEffect | null;
  readonly reverb: ReverbEffect | null;
  /** Seconds that the effects go on once the voice is silent. */
  readonly tail: number;
}

/** A value within a record of a cue, by each of its names. */
export interface Range {
  readonly names: readonly string[];
  readonly usual: number;
  readonly from: number;
  readonly to: number;
}

/** What can be written within each effect. */
export const RANGES = {
  frequency: { names: ["freq", "cutoff"], usual: 1200, from: 20, to: 20_000 },
  resonance: { names: ["q"], usual: Math.SQRT1_2, from: 0.0001, to: 30 },
  delayTime: { names: ["time"], usual: 0.25, from: 0, to: 5 },
  feedback: { names: ["fb", "feedback"], usual: 0.25, from: 0, to: 0.98 },
  delayMix: { names: ["mix"], usual: 0.2, from: 0, to: 1 },
  reverbMix: { names: ["mix", "amount"], usual: 0.2, from: 0, to: 1 },
  roomTime: { names: ["time"], usual: 1.8, from: 0.05, to: 6 },
  damp: { names: ["damp"], usual: 1800, from: 200, to: 12_000 },
} as const satisfies Record<string, Range>;

const FILTERS: Readonly<Record<string, BiquadFilterType>> = {
  lp: "lowpass",
  hp: "highpass",
  bp: "bandpass",
  lowpass: "lowpass",
  highpass: "highpass",
  bandpass: "bandpass",
  notch: "notch",
  allpass: "allpass",
  peaking: "peaking",
  lowshelf: "lowshelf",
  highshelf: "highshelf",
};

/** What rings on for less than this share of its first echo is no longer heard. */
const INAUDIBLE = 0.01;
const MOST_ECHOES = 20;

/** The dry sound always reaches the output in full; delay and reverb are added to it, and both take the filtered sound. */
export function wireEffectsChain(audio: BaseAudioContext, effects: EffectValues): VoiceEffectsChain {
  const output = new GainNode(audio);
  const filter = buildFilter(audio, effects.filter);
  const delay = buildDelay(audio, effects.delay);
  const reverb = buildReverbLite(audio, effects.reverb);
  // One input for all of them, so that whatever plays into it need not know them.
  const input = filter ?? new GainNode(audio);
  input.connect(output);
  if (delay) input.connect(delay.delay).connect(delay.wet).connect(output);
  if (reverb) input.connect(reverb.input).connect(reverb.conv).connect(reverb.wet).connect(output);
  return { input, output, filter, delay, reverb, tail: Math.max(delayTail(delay), reverbTail(reverb)) };
}

/** Every node of it lets go of what it plays into. */
export function unwireEffectsChain({ input, output, delay, reverb }: VoiceEffectsChain): void {
  const nodes = [
    input,
    output,
    delay?.delay,
    delay?.fbGain,
    delay?.wet,
    reverb?.input,
    reverb?.conv,
    reverb?.wet,
  ];
  for (const node of nodes) node?.disconnect();
}

/** Lets an effect that sounds take new values, within `seconds`. Its room and its kind of filter stay. */
export function updateEffects(chain: VoiceEffectsChain, values: EffectValues, seconds: number): void {
  const { filter, delay, reverb } = chain;
  const changes: [AudioParam | undefined, CueValue | undefined, Range][] = [
    [filter?.frequency, values.filter, RANGES.frequency],
    [filter?.Q, values.filter, RANGES.resonance],
    [delay?.delay.delayTime, values.delay, RANGES.delayTime],
    [delay?.fbGain.gain, values.delay, RANGES.feedback],
    [delay?.wet.gain, values.delay, RANGES.delayMix],
    [reverb?.wet.gain, values.reverb, RANGES.reverbMix],
  ];
  const { currentTime } = chain.input.context;
  for (const [parameter, values, range] of changes) {
    if (parameter && writtenIn(values, range) !== undefined)
      rampTo(parameter, valueIn(values, range), currentTime, seconds);
  }
}

/** From where the parameter stands now, whatever was planned for it. */
export function rampTo(parameter: AudioParam, value: number, now: number, seconds: number): void {
  const current = parameter.value;
  parameter.cancelScheduledValues(now);
  parameter.setValueAtTime(current, now);
  parameter.linearRampToValueAtTime(value, now + seconds);
}

export function buildFilter(audio: BaseAudioContext, values: CueValue | undefined): BiquadFilterNode | null {
  if (!values) return null;
  const kind = String(fieldOf(values, "type") ?? fieldOf(values, "mode") ?? "").toLowerCase();
  return new BiquadFilterNode(audio, {
    type: FILTERS[kind] ?? "lowpass",
    frequency: valueIn(values, RANGES.frequency),
    Q: valueIn(values, RANGES.resonance),
  });
}

export function buildDelay(audio: BaseAudioContext, values: CueValue | undefined): DelayEffect | null {
  if (!values) return null;
  const delayTime = valueIn(values, RANGES.delayTime);
  const delay = new DelayNode(audio, { maxDelayTime: RANGES.delayTime.to, delayTime });
  const fbGain = new GainNode(audio, { gain: valueIn(values, RANGES.feedback) });
  delay.connect(fbGain).connect(delay);
  return { delay, fbGain, wet: new GainNode(audio, { gain: valueIn(values, RANGES.delayMix) }) };
}

function buildReverbLite(audio: BaseAudioContext, values: CueValue | undefined): ReverbEffect | null {
  if (!values) return null;
  return {
    input: new GainNode(audio),
    conv: new ConvolverNode(audio, { buffer: roomIn(audio, values) }),
    wet: new GainNode(audio, { gain: valueIn(values, RANGES.reverbMix) }),
  };
}

/** Makes the room of a reverb before its first voice needs it: that takes longer than a frame. */
export function prepareEffects(audio: BaseAudioContext, { reverb }: EffectValues): void {
  if (reverb) roomIn(audio, reverb);
}

function roomIn(audio: BaseAudioContext, values: CueValue): AudioBuffer {
  return impulseResponseOf(audio, {
    time: valueIn(values, RANGES.roomTime),
    damp: valueIn(values, RANGES.damp),
  });
}

function delayTail(effect: DelayEffect | null): number {
  if (!effect) return 0;
  const feedback = effect.fbGain.gain.value;
  const echoes = feedback > 0 ? Math.ceil(Math.log(INAUDIBLE) / Math.log(feedback)) : 1;
  return effect.delay.delayTime.value * Math.min(echoes, MOST_ECHOES);
}

function reverbTail(effect: ReverbEffect | null): number {
  return effect ? (effect.conv.buffer?.duration ?? 0) + 0.5 : 0;
}

/** The lowest value for what is written and is no number. */
export function valueIn(values: CueValue | undefined, range: Range): number {
  const drawn = evalMaybeRandom(writtenIn(values, range)) ?? range.usual;
  const number = typeof drawn === "object" ? Number.NaN : Number(drawn);
  return Number.isFinite(number) ? Math.min(range.to, Math.max(range.from, number)) : range.from;
}

export function writtenIn(
  values: CueValue | undefined,
  { names }: Pick<Range, "names">,
): CueValue | undefined {
  return names.map((name) => fieldOf(values, name)).find((value) => value !== undefined);
}

/** `reverb:1` has an effect as it usually is. */
function fieldOf(values: CueValue | undefined, name: string): CueValue | undefined {
  return isRecord(values) ? (values as Readonly<Record<string, CueValue | undefined>>)[name] : undefined;
}
