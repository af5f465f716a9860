import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { RANGES as EFFECTS, rampTo, writtenIn } from "../../sound/graph/voiceEffects.ts";
import { type Envelope, heldNote, readEnvelope, wholeNote } from "./envelope.ts";
import { type FollowedSignals, followSignals, isFollowed } from "./followSignals.ts";
import { hertzIn, isChord } from "./hertz.ts";
import { drawNumber, isOn, RANGES, USUAL_LEVEL, within } from "./ranges.ts";
import type { Step } from "./stepPattern.ts";
import { buildSynthGraph, changeEffects, type SynthGraph } from "./synthGraph.ts";
import { isNoise, isShape, ToneSource } from "./toneSource.ts";

/** Seconds before a sound begins or changes: the audio engine has computed the next few thousandths already. */
const SOONEST = 0.005;
/** Seconds that a change of a sounding voice takes. */
const CHANGE = 0.05;
/** Seconds that a live change of pitch takes at most. */
const LONGEST_GLIDE = 0.2;
const USUAL_GLIDE = 0.02;
/** Seconds in which a pitch jumps: in less, a bend in the wave would tick. */
const JUMP = 0.005;
/** Hz that a single tone begins with at least. */
const LOWEST_START = 20;

/** All of a synth that can be heard, and how its steps and changes are played. Times are those of the audio clock. */
export class SynthSound {
  readonly source: ToneSource;
  readonly graph: SynthGraph;
  /** The loudness that the cue asks for, or its last step. */
  amp: number;
  envelope: Envelope;
  private params: ParamsOf<"cueSynth">;
  private readonly audio: BaseAudioContext;
  private readonly signals: FollowedSignals;
  private readonly jumpsToSteps: boolean;
  private glide = USUAL_GLIDE;
  private hasBegun = false;
  /** The level of a rest, which the next note takes. */
  private owedLevel: number | undefined;

  constructor(audio: BaseAudioContext, params: ParamsOf<"cueSynth">) {
    const wave = String(params["wave"] ?? "sine");
    const kind = isNoise(wave) ? "noise" : isChord(params["freq"]) ? "chord" : "tone";
    this.audio = audio;
    this.params = params;
    this.jumpsToSteps = String(params["interp"]).toLowerCase() === "step";
    this.envelope = readEnvelope(params["env"]);
    this.source = new ToneSource(audio, kind, wave);
    this.graph = buildSynthGraph(audio, params);
    this.source.output.connect(this.graph.input);
    this.signals = followSignals(params, this.graph, this.source, () => this.soon);
    this.amp = within(RANGES.level, this.signals.level ?? drawNumber(params["amp"]) ?? USUAL_LEVEL);
  }

  /** The next moment at which something can begin without a click. */
  get soon(): number {
    return this.audio.currentTime + SOONEST;
  }

  /** Opens the signal chain, as it would be after so many seconds. The source begins with `play`. */
  open(at: number, missed = 0): void {
    const { graph, params } = this;
    graph.gain.to(this.amp, at);
    const fadeIn = drawNumber(params["fadeIn"] ?? params["fadein"]) ?? 0;
    graph.fade.to(fadeIn > missed ? missed / fadeIn : 1, at);
    if (fadeIn > missed) graph.fade.to(1, at, fadeIn - missed);
    if (!this.isArticulated) graph.envelope.through(at, heldNote(this.envelope, at));
  }

  /** A step, or what is written when there are none. */
  play(step: Step | null, at: number): void {
    const isFirst = !this.hasBegun;
    if (isFirst) this.begin(step?.pitch, at);
    else if (step) this.goOn(step, at);
    if (!step) return;
    const { graph } = this;
    this.tuneFilter(step.cutoff, step.resonance, at, isFirst ? 0 : Math.min(0.01, step.length / 4));
    if (step.level !== undefined) this.owedLevel = this.amp = within(RANGES.level, step.level);
    if (step.pitch === "rest") return;
    if (this.owedLevel !== undefined) graph.gain.to(this.owedLevel, at, isFirst ? 0 : CHANGE);
    this.owedLevel = undefined;
    if (step.level === undefined) {
      if (this.isArticulated) graph.envelope.through(at, wholeNote(this.envelope, at, step.length));
    } else if (this.isArticulated || !isFirst) {
      graph.envelope.to(1, at, CHANGE);
    }
  }

  /** Takes new values. What the sound was built with stays: its kind, its effects, its signals. */
  change(params: ParamsOf<"cueSynth">): void {
    const { graph, source } = this;
    const at = this.soon;
    const { currentTime } = this.audio;
    this.params = params;
    const wave = String(params["wave"] ?? "");
    if (source.kind !== "noise" && isShape(wave)) source.setWave(wave, at);
    const level = drawNumber(params["amp"]);
    if (level !== undefined) {
      this.amp = within(RANGES.level, level);
      graph.gain.to(this.amp, at, CHANGE);
    }
    const pan = drawNumber(params["pan"]);
    if (graph.panner && pan !== undefined)
      rampTo(graph.panner.pan, within(RANGES.pan, pan), currentTime, CHANGE);
    const { filter } = params;
    const cutoff = drawNumber(writtenIn(filter, EFFECTS.frequency));
    this.tuneFilter(cutoff, drawNumber(writtenIn(filter, EFFECTS.resonance)), at, CHANGE);
    changeEffects(graph, params, (parameter, value) => rampTo(parameter, value, currentTime, CHANGE));
    this.changePitch(params["freq"], at);
    if (!isOn(params["retrigger"])) return;
    this.envelope = params["env"] === undefined ? this.envelope : readEnvelope(params["env"]);
    const silence = at + SOONEST;
    graph.envelope.through(at, [{ at: silence, value: 0 }, ...heldNote(this.envelope, silence)]);
  }

  /** What is heard once the step has begun: Hz, a list for a chord, nothing for noise. */
  pitchOf(step: Step | null): Step["pitch"] {
    const pitch = step?.pitch;
    if (pitch === undefined) return this.source.hertzAt(this.soon);
    return typeof pitch === "number" && this.source.kind !== "tone" ? undefined : pitch;
  }

  letGo(): void {
    this.signals.end();
  }

  disconnect(): void {
    this.source.disconnect();
    this.graph.disconnect();
  }

  /** Each step is a note of its own, with a beginning and an end. */
  private get isArticulated(): boolean {
    const { envPerStep, articulate } = this.params;
    return isOn(envPerStep ?? articulate);
  }

  /** The first pitch is there at once: nothing is heard yet from which it could come. */
  private begin(pitch: Step["pitch"], at: number): void {
    this.hasBegun = true;
    const { source, signals } = this;
    const { freq } = this.params;
    const isTone = source.kind === "tone";
    const written = isChord(freq) ? freq.map(hertzIn) : [signals.pitch ?? hertzIn(freq)];
    if (Array.isArray(pitch)) source.start(pitch, at);
    else if (isTone && pitch === "rest") source.start([0], at);
    else if (isTone && typeof pitch === "number") source.start([pitch], at);
    else source.start(isTone ? written.map((hertz) => Math.max(LOWEST_START, hertz)) : written, at);
  }

  private goOn({ pitch, length }: Step, at: number): void {
    if (pitch === undefined) return;
    if (pitch === "rest") {
      this.source.rest(at);
      return;
    }
    const seconds = this.transition(length, Math.min(JUMP, length / 4));
    if (typeof pitch === "number") this.source.playNote(pitch, at, seconds);
    else this.source.playChord(pitch, at, seconds);
  }

  private changePitch(written: CueValue | undefined, at: number): void {
    const { source } = this;
    if (written === undefined || isNode(written, "pattern") || isFollowed(written)) return;
    const seconds = this.transition(LONGEST_GLIDE, JUMP);
    if (!Array.isArray(written)) {
      if (!source.isChord) source.playNote(hertzIn(written), at, seconds);
    } else if (source.isChord && written.length > 0) {
      source.playChord(written.map(hertzIn), at, seconds);
    }
  }

  /** Seconds from one pitch to the next. */
  private transition(most: number, jump: number): number {
    const { glide } = this.params;
    if (glide !== undefined) this.glide = within(RANGES.glide, drawNumber(glide));
    return this.jumpsToSteps || this.glide === 0 ? jump : Math.min(this.glide, most);
  }

  private tuneFilter(
    cutoff: number | undefined,
    resonance: number | undefined,
    at: number,
    seconds: number,
  ): void {
    const { filter } = this.graph;
    if (cutoff !== undefined) filter?.cutoff.to(within(RANGES.cutoff, cutoff), at, seconds);
    if (resonance !== undefined) filter?.resonance.to(within(RANGES.resonance, resonance), at, seconds);
  }
}
