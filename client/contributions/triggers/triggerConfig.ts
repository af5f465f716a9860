/**
 * Which sound a contribution makes and how it starts. Annotations and audio objects carry it, and editors write it
 * whole. What is left out has the value that its comment names.
 */
export interface TriggerConfig {
  readonly type: TriggerType;
  /** An annotation with "audio" shows its label, or its file's name, in place of its text. */
  readonly visualMode?: "text" | "audio";
  readonly label?: string;
  /** A synth has none. For pools and impulses it is a folder, or a file in it. */
  readonly source?: { readonly path: string } | null;
  readonly playback?: Playback;
  readonly impulse?: Impulse;
  readonly synth?: Synth;
  /** The playhead plays it, not only a tap. */
  readonly playheadTrigger?: boolean;
  readonly inPoint?: number | null;
  readonly outPoint?: number | null;
  /** A cue written by hand, in place of the one that follows from the other fields. */
  readonly dslOverride?: string | null;
  /** Audio objects: the cue alone says what sounds. */
  readonly dslOnlyMode?: boolean;
}

export type TriggerType = "audio" | "audioPool" | "audioImpulse" | "synth";
export type PitchPattern = "Prand" | "Pxrand" | "Pshuf" | "Pseq";
export type LifespanMode = "toggle" | "gate" | "fixed";

/** How each hit chooses its speed. */
interface SpeedChoice {
  /** "none" */
  readonly pitchMode?: "none" | "range" | "pattern";
  readonly pitchMin?: number;
  readonly pitchMax?: number;
  readonly pitchPattern?: PitchPattern;
  readonly pitchValues?: readonly number[];
  /** Speeds up to so far around the base; older than `pitchMode`. */
  readonly pitchRandom?: number;
  readonly reverse?: boolean;
  readonly bidirectional?: boolean;
}

export interface Effects {
  readonly filter?: {
    readonly type: "lowpass" | "highpass" | "bandpass" | "notch";
    /** Hz */
    readonly freq: number;
    readonly q: number;
  } | null;
  /** Seconds, feedback, share of the wet sound. */
  readonly delay?: { readonly time: number; readonly fb: number; readonly mix: number } | null;
  /** Share of the wet sound, seconds, Hz. */
  readonly reverb?: { readonly mix: number; readonly time: number; readonly damp: number } | null;
}

export interface Playback extends SpeedChoice, Effects {
  /** 1 */
  readonly gain?: number;
  /** -1 to 1 */
  readonly pan?: number;
  /** Speed of the file: 1. */
  readonly pitch?: number;
  /** Seconds */
  readonly fadeIn?: number;
  readonly fadeOut?: number;
  /** "shuffle" */
  readonly order?: "shuffle" | "sequential" | "random";
  /** A second tap stops it. */
  readonly toggle?: boolean;
  /** Times it plays: 1. Endless is 0. */
  readonly loop?: number;
  /** Voices at once: 1 of a file, 6 of a pool. */
  readonly poly?: number;
  readonly panRandom?: number;
  readonly outputBus?: string | null;
  /** True: all play the file that the tapped page has chosen. */
  readonly syncSelection?: boolean;
  /** True */
  readonly gainFader?: boolean;
  /** Seconds */
  readonly pin?: number | null;
}

export interface Impulse extends SpeedChoice {
  /** Hits a minute: 30. */
  readonly rate?: number;
  readonly jitter?: number;
  /** 6 */
  readonly poly?: number;
  readonly panRandom?: number;
  readonly outputBus?: string | null;
  /** "toggle" */
  readonly lifespanMode?: LifespanMode;
  /** Seconds of a "fixed" one. */
  readonly lifespan?: number | null;
}

/** A sequence of texts, which can be numbers, note names, random forms and further patterns. */
export interface PatternValue {
  readonly type: "pattern";
  readonly name: PitchPattern;
  readonly values: readonly string[];
}

export interface Synth extends Effects {
  /** "sine" */
  readonly wave?: "sine" | "square" | "sawtooth" | "triangle" | "noise" | "pink" | "brown";
  /** 440. A list is a chord. */
  readonly freq?: string | number | readonly string[] | PatternValue;
  readonly pitchMode?: "single" | "chord" | "sequence";
  /** 0.5 */
  readonly amp?: number;
  /** Seconds; without it, a note lasts as long as the playhead is in the object. */
  readonly dur?: number | PatternValue;
  readonly durMode?: "gate" | "single" | "sequence";
  readonly env?: { readonly a: number; readonly d: number; readonly s: number; readonly r: number };
  readonly envPerStep?: boolean;
  /** Seconds */
  readonly glide?: number;
  readonly uid?: string;
}
