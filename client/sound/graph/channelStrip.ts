import { type Build, buildBusPan, type GraphPart, keepBuilt } from "./build.ts";
import { makeImpulseResponse } from "./impulseResponse.ts";
import { rampTo } from "./voiceEffects.ts";

/**
 * A bus: level, low-pass, a delay and a reverb beside the dry sound, a limiter, and its place between left and
 * right. The stages bear the names that project scripts know.
 */
export interface ChannelStrip extends GraphPart {
  readonly gain: GainNode;
  readonly filter: BiquadFilterNode;
  readonly delaySend: GainNode;
  readonly delayNode: DelayNode;
  readonly delayFb: GainNode;
  readonly reverbSend: GainNode;
  readonly conv: ConvolverNode;
  readonly pan: StereoPannerNode;
  /** Cuts what still echoes. */
  hush(): void;
  /** Puts its controls back where they were built, at a moment of the audio clock. */
  reset(at: number): void;
  /** Gives the reverb its room, until which it is silent: a browser needs long to prepare one. */
  furnish(): void;
}

/** Decibels and seconds. */
export interface LimiterOptions {
  readonly threshold?: number;
  readonly knee?: number;
  readonly ratio?: number;
  readonly attack?: number;
  readonly release?: number;
}

const LIMITER = { threshold: -3, knee: 0, ratio: 20, attack: 0.001, release: 0.1 };
/** Seconds in which echoes are cut: less would click. */
const HUSH = 0.02;
/** After so many ms, the nodes of echoes that were cut are silent. */
const KEPT_MS = 1000;
const ROOM = { time: 2, damp: 1200 };

export const buildMasterBus: Build<LimiterOptions, ChannelStrip> = (audio, limiterOptions = {}) => {
  const gain = new GainNode(audio);
  const filter = new BiquadFilterNode(audio, { type: "lowpass", frequency: 20_000, Q: 0.5 });
  const delaySend = new GainNode(audio, { gain: 0 });
  const delayFb = new GainNode(audio, { gain: 0.35 });
  const reverbSend = new GainNode(audio, { gain: 0 });
  const limiter = new DynamicsCompressorNode(audio, { ...LIMITER, ...limiterOptions });
  const pan = buildBusPan(audio);
  let response: AudioBuffer | null = null;
  const makeDelay = () => new DelayNode(audio, { maxDelayTime: 5, delayTime: 0.35 });
  const makeReverb = () => new ConvolverNode(audio, { buffer: response });
  let delayNode = makeDelay();
  let conv = makeReverb();
  const wireEchoes = () => {
    delaySend.connect(delayNode).connect(limiter);
    delayNode.connect(delayFb).connect(delayNode);
    reverbSend.connect(conv).connect(limiter);
  };

  gain.connect(filter).connect(limiter).connect(pan);
  filter.connect(delaySend);
  filter.connect(reverbSend);
  wireEchoes();
  return {
    input: gain,
    output: pan,
    gain,
    filter,
    delaySend,
    delayFb,
    reverbSend,
    pan,
    get delayNode() {
      return delayNode;
    },
    get conv() {
      return conv;
    },
    hush() {
      // What is in a delay line can only be thrown away with it.
      const fading = new GainNode(audio);
      fading.connect(limiter);
      rampTo(fading.gain, 0, audio.currentTime, HUSH);
      setTimeout(() => fading.disconnect(), KEPT_MS);
      for (const node of [delaySend, delayFb, reverbSend, delayNode, conv]) node.disconnect();
      for (const node of [delayNode, conv]) node.connect(fading);
      delayNode = makeDelay();
      conv = makeReverb();
      wireEchoes();
    },
    reset: keepBuilt(
      gain.gain,
      filter.frequency,
      filter.Q,
      delaySend.gain,
      delayFb.gain,
      reverbSend.gain,
      pan.pan,
    ),
    furnish() {
      response ??= makeImpulseResponse(audio, ROOM);
      conv.buffer ??= response;
    },
  };
};
