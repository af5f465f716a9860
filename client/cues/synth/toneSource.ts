import { Course } from "./course.ts";
import { noiseBuffer } from "./noise.ts";

/** What a voice sounds like before its envelope: one tone, a chord, or noise. Its tones can be others at each step. */
export type SourceKind = "tone" | "chord" | "noise";

interface Part {
  readonly node: OscillatorNode | AudioBufferSourceNode;
  readonly gain: GainNode;
  readonly level: Course;
  /** Null for noise. */
  readonly pitch: Course | null;
}

/** Seconds in which tones come and go beside others. */
const PASSING = 0.01;
/** Seconds in which a tone that falls to nothing loses two thirds of its level. */
const FALL = 0.02;

const NOISES = new Map(Object.entries({ noise: "white", white: "white", pink: "pink", brown: "brown" }));
const SHAPES = new Map<string, OscillatorType>([
  ...(["sine", "square", "sawtooth", "triangle"] as const).map((shape) => [shape, shape] as const),
  ["saw", "sawtooth"],
]);

export const isNoise = (wave: string): boolean => NOISES.has(wave.toLowerCase());
export const isShape = (wave: string): boolean => SHAPES.has(wave.toLowerCase());

/** Makes a noise beforehand, which takes longer than its first voice may wait. */
export function prepareSource(audio: BaseAudioContext, wave: string): void {
  const colour = NOISES.get(wave.toLowerCase());
  if (colour) noiseBuffer(audio, colour);
}

export class ToneSource {
  /** What the voice has begun as: a chord and a noise keep that while single notes come by. */
  readonly kind: SourceKind;
  readonly output: GainNode;
  wave: string;
  /** Several tones sound now, or one is left of them. */
  isChord = false;
  private parts: Part[] = [];

  constructor(audio: BaseAudioContext, kind: SourceKind, wave: string) {
    this.kind = kind;
    this.wave = wave.toLowerCase();
    this.output = new GainNode(audio);
  }

  /** The first sound of all, at these Hz. A voice that begins with a rest has none yet; noise takes no pitch. */
  start(hertz: readonly number[], at: number): void {
    this.isChord = hertz.length > 1;
    const isNoise = this.kind === "noise" && !this.isChord;
    this.parts = isNoise ? [this.addNoise(at)] : hertz.map((one) => this.addTone(one, at));
    const share = hertz[0] === 0 ? 0 : 1 / Math.sqrt(this.parts.length);
    for (const { level } of this.parts) level.to(share, at);
  }

  /** Hz of a single tone at that time; while it glides, those to which it does. */
  hertzAt(time: number): number | undefined {
    return this.isChord ? undefined : this.parts[0]?.pitch?.goalAt(time);
  }

  /** One note; nothing where it would change the nature of the voice. */
  playNote(hertz: number, at: number, seconds: number): void {
    if (this.kind !== "tone") return;
    this.isChord = false;
    this.tune([hertz], at, seconds);
  }

  /** Tones that were there before glide to their new pitches; a chord after something else begins with its own. */
  playChord(hertz: readonly number[], at: number, seconds: number): void {
    if (!this.isChord) this.replace([], at);
    this.isChord = true;
    this.tune(hertz, at, seconds);
  }

  /** A single tone falls silent; a chord and a noise sound on. */
  rest(at: number): void {
    const [tone] = this.parts;
    if (this.isChord || !tone?.pitch) return;
    tone.pitch.approach(0, at, FALL);
    tone.level.to(0, at, 4 * FALL);
  }

  /** A single tone follows a signal. */
  follow(hertz: number, at: number): void {
    if (!this.isChord) this.parts[0]?.pitch?.approach(hertz, at, FALL);
  }

  /** Passes into another wave, at the pitches that sound. */
  setWave(wave: string, at: number): void {
    const isOther = SHAPES.get(wave.toLowerCase()) !== SHAPES.get(this.wave);
    this.wave = wave.toLowerCase();
    if (!isOther || this.parts.some(({ pitch }) => !pitch)) return;
    const hertz = this.parts.map(({ pitch }) => pitch?.at(at) ?? 0);
    this.replace([], at);
    this.tune(hertz, at, 0);
  }

  disconnect(): void {
    for (const part of this.parts) discard(part);
    this.parts = [];
    this.output.disconnect();
  }

  private tune(hertz: readonly number[], at: number, seconds: number): void {
    const share = 1 / Math.sqrt(hertz.length);
    const tones = hertz.map((one, index) => {
      const known = this.parts[index];
      if (!known?.pitch) return this.addTone(one, at);
      known.pitch.to(one, at, seconds);
      return known;
    });
    this.replace(tones, at);
    for (const { level } of tones) level.to(share, at, PASSING);
  }

  /** What is not among them passes away. */
  private replace(parts: Part[], at: number): void {
    for (const part of this.parts) {
      if (parts.includes(part)) continue;
      part.level.to(0, at, PASSING);
      part.node.stop(at + PASSING);
      part.node.onended = () => discard(part);
    }
    this.parts = parts;
  }

  private addTone(hertz: number, at: number): Part {
    const type = SHAPES.get(this.wave) ?? "sine";
    const node = new OscillatorNode(this.output.context, { type, frequency: hertz });
    return this.add(node, new Course(node.frequency), at);
  }

  private addNoise(at: number): Part {
    const { context } = this.output;
    const buffer = noiseBuffer(context, NOISES.get(this.wave) ?? "white");
    return this.add(new AudioBufferSourceNode(context, { buffer, loop: true }), null, at);
  }

  /** Adds a tone or noise that is silent so far. */
  private add(node: Part["node"], pitch: Course | null, at: number): Part {
    const gain = new GainNode(this.output.context, { gain: 0 });
    node.connect(gain).connect(this.output);
    node.start(at);
    return { node, gain, level: new Course(gain.gain), pitch };
  }
}

function discard({ node, gain }: Part): void {
  node.stop();
  node.disconnect();
  gain.disconnect();
}
