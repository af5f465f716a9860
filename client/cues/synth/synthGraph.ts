import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import {
  buildDelay,
  buildFilter,
  type DelayEffect,
  RANGES as EFFECTS,
  type Range,
  valueIn,
  writtenIn,
} from "../../sound/graph/voiceEffects.ts";
import { Course } from "./course.ts";
import { drawNumber, RANGES, within } from "./ranges.ts";

/**
 * A voice's signal chain: envelope, level, place, filter, echoes, and a last stage that opens and closes the whole of it.
 */
export interface SynthGraph {
  readonly input: GainNode;
  readonly output: GainNode;
  /** 1, but for the fades of the whole voice. */
  readonly fade: Course;
  /** From 0 to 1: how each note comes and goes. */
  readonly envelope: Course;
  /** How loud the voice is. */
  readonly gain: Course;
  readonly panner: StereoPannerNode | null;
  readonly filter: { readonly cutoff: Course; readonly resonance: Course } | null;
  readonly delay: DryAndWet | null;
  readonly reverb: DryAndWet | null;
  /** What the tone is like, without its echoes. */
  readonly analyser: AnalyserNode;
  disconnect(): void;
}

/** An effect that takes from the sound itself what it adds to it. */
interface DryAndWet {
  readonly input: AudioNode;
  readonly dry: GainNode;
  readonly wet: GainNode;
  /** What can change while it sounds, with the functions that change it. */
  readonly controls: readonly (readonly [AudioParam, Range])[];
  readonly nodes: readonly AudioNode[];
}

export function buildSynthGraph(audio: BaseAudioContext, params: ParamsOf<"cueSynth">): SynthGraph {
  const envelope = new GainNode(audio, { gain: 0 });
  const gain = new GainNode(audio, { gain: 0 });
  const output = new GainNode(audio);
  const pan = params["pan"];
  const panner =
    pan === undefined ? null : new StereoPannerNode(audio, { pan: within(RANGES.pan, drawNumber(pan) ?? 0) });
  const filter = buildFilter(audio, filterAtStart(params["filter"]));
  const analyser = new AnalyserNode(audio, { fftSize: 2048, smoothingTimeConstant: 0 });
  const delay = buildEcho(buildDelay(audio, params["delay"]), audio);
  const reverb = buildReverb(audio, params["reverb"]);

  let last: AudioNode = envelope.connect(gain);
  for (const stage of [panner, filter]) last = stage ? last.connect(stage) : last;
  last.connect(analyser);
  let ends = [last];
  for (const effect of [delay, reverb]) {
    if (!effect) continue;
    for (const end of ends) end.connect(effect.dry);
    for (const end of ends) end.connect(effect.input);
    ends = [effect.dry, effect.wet];
  }
  for (const end of ends) end.connect(output);
  const nodes = [envelope, gain, panner, filter, analyser, delay?.nodes, reverb?.nodes, output].flat();
  return {
    input: envelope,
    output,
    panner,
    delay,
    reverb,
    analyser,
    fade: new Course(output.gain),
    envelope: new Course(envelope.gain),
    gain: new Course(gain.gain),
    filter: filter && { cutoff: new Course(filter.frequency), resonance: new Course(filter.Q) },
    disconnect() {
      for (const node of nodes) node?.disconnect();
    },
  };
}

/** A pattern moves the filter once the voice steps; until then it is as it usually is. */
function filterAtStart(filter: CueValue | undefined): CueValue | undefined {
  return (
    filter && {
      type: writtenIn(filter, { names: ["type", "mode"] }) ?? "",
      freq: drawNumber(writtenIn(filter, EFFECTS.frequency)) ?? EFFECTS.frequency.usual,
      q: drawNumber(writtenIn(filter, EFFECTS.resonance)) ?? EFFECTS.resonance.usual,
    }
  );
}

function buildEcho(effect: DelayEffect | null, audio: BaseAudioContext): DryAndWet | null {
  if (!effect) return null;
  const { delay, fbGain, wet } = effect;
  const dry = new GainNode(audio, { gain: 1 - wet.gain.value });
  delay.connect(wet);
  return {
    input: delay,
    dry,
    wet,
    nodes: [delay, fbGain, wet, dry],
    controls: [
      [delay.delayTime, EFFECTS.delayTime],
      [fbGain.gain, EFFECTS.feedback],
    ],
  };
}

/** Seconds of a reverb's delay line, for each second of its time. */
const LINE = 0.15;

/** A small one: a single delay line, whose echoes get darker. */
function buildReverb(audio: BaseAudioContext, values: CueValue | undefined): DryAndWet | null {
  if (!values) return null;
  const time = valueIn(values, EFFECTS.roomTime);
  const mix = valueIn(values, EFFECTS.reverbMix);
  const line = new DelayNode(audio, { maxDelayTime: 1, delayTime: LINE * time });
  const damp = new BiquadFilterNode(audio, { frequency: valueIn(values, EFFECTS.damp) });
  const feedback = new GainNode(audio, { gain: Math.min(0.7, 0.3 + 0.1 * time) });
  const [dry, wet] = [new GainNode(audio, { gain: 1 - mix }), new GainNode(audio, { gain: mix })];
  line.connect(damp).connect(feedback).connect(line);
  line.connect(wet);
  return {
    input: line,
    dry,
    wet,
    nodes: [line, damp, feedback, dry, wet],
    controls: [[damp.frequency, EFFECTS.damp]],
  };
}

/** Both effects take new values while they sound. Their rooms stay. */
export function changeEffects(
  { delay, reverb }: SynthGraph,
  params: ParamsOf<"cueSynth">,
  change: ParamChange,
): void {
  for (const [effect, values] of [
    [delay, params["delay"]],
    [reverb, params["reverb"]],
  ] as const) {
    if (!effect) continue;
    for (const [parameter, range] of effect.controls)
      if (writtenIn(values, range) !== undefined) change(parameter, valueIn(values, range));
    if (writtenIn(values, EFFECTS.reverbMix) === undefined) continue;
    const mix = valueIn(values, EFFECTS.reverbMix);
    change(effect.dry.gain, 1 - mix);
    change(effect.wet.gain, mix);
  }
}

type ParamChange = (parameter: AudioParam, value: number) => void;
