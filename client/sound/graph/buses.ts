import { publish } from "../../core/pageGlobals.ts";
import { projectLoaded } from "../../state/afterLoad.ts";
import { onProject } from "../../state/projectLife.ts";
import { sharedAudioCtx } from "./audioContext.ts";
import { buildBusPan, type GraphPart, keepBuilt } from "./build.ts";
import { buildMasterBus, type ChannelStrip, type LimiterOptions } from "./channelStrip.ts";

/** All that sounds goes through one of these buses, and they all end in the master volume. */

export interface MasterVolume extends GraphPart {
  readonly gain: GainNode;
  readonly pan: StereoPannerNode;
  /** Puts volume and pan back where they were built, at a moment of the audio clock. */
  reset(at: number): void;
}

export const masterVolume = buildMasterVolume(sharedAudioCtx);
masterVolume.output.connect(sharedAudioCtx.door);

const FURNISHING_MS = 80;
/** Seconds after which the sounds of the last piece have faded out. */
const FADED = 0.2;

/** In the order of their making. */
const buses = new Map<string, ChannelStrip>();

/** The bus of sound files, and of whatever names no bus. */
export const masterOutput = addBus("dry");
/** Echoes and reverb swell and fade slowly, and so does its limiter. */
export const fxOutput = addBus("fx", { threshold: -6, knee: 6, ratio: 8, attack: 0.02, release: 0.4 });
export const synthOutput = addBus("synth", { knee: 3, ratio: 12, attack: 0.005, release: 0.2 });

/** Where a sound plays into: the bus of that name, else "dry". */
export function getBus(name?: unknown): GainNode {
  return buses.get(String(name ?? ""))?.gain ?? masterOutput;
}

/** A bus that is there already stays as it is. */
export function registerBus(name: string, limiterOptions: LimiterOptions = {}): GainNode {
  const known = buses.get(name);
  if (known) return known.gain;
  const input = addBus(name, limiterOptions);
  busNamed(name)?.furnish();
  console.log(`[masterBus] registered bus: ${name}`);
  return input;
}

// A score opens sooner without the reverbs. They come one by one, while the loading card still covers it.
projectLoaded.on(() => {
  for (const [index, strip] of [...buses.values()].entries())
    setTimeout(strip.furnish, (index + 1) * FURNISHING_MS);
});

// A piece may end with its volume faded out, and the next one is to be heard: the mixer is again as it was built.
onProject("another", () => {
  const silentAt = sharedAudioCtx.currentTime + FADED;
  const echoing = [...buses.values()].filter(
    ({ delaySend, reverbSend }) => delaySend.gain.value + reverbSend.gain.value > 0,
  );
  for (const part of [masterVolume, ...buses.values()]) part.reset(silentAt);
  setTimeout(() => {
    for (const bus of echoing) bus.hush();
  }, FADED * 1000);
});

function addBus(name: string, limiterOptions: LimiterOptions = {}): GainNode {
  const strip = buildMasterBus(sharedAudioCtx, limiterOptions);
  strip.output.connect(masterVolume.input);
  buses.set(name, strip);
  return strip.gain;
}

export function busNamed(name: string): ChannelStrip | undefined {
  return buses.get(name);
}

export function allBuses(): Iterable<ChannelStrip> {
  return buses.values();
}

export function busNames(): string[] {
  return [...buses.keys()];
}

/** "vol" is the master volume's own, unless a bus has taken the name. */
export function panOf(name: string): AudioParam | undefined {
  return buses.get(name)?.pan.pan ?? (name === "vol" ? masterVolume.pan.pan : undefined);
}

function buildMasterVolume(audio: BaseAudioContext): MasterVolume {
  const gain = new GainNode(audio, { gain: 0.85 });
  const pan = buildBusPan(audio);
  const limiter = new DynamicsCompressorNode(audio, {
    threshold: -2,
    knee: 0,
    ratio: 20,
    attack: 0.001,
    release: 0.05,
  });
  gain.connect(pan).connect(limiter);
  return { input: gain, output: limiter, gain, pan, reset: keepBuilt(gain.gain, pan.pan) };
}

publish({
  _velmoraMasterVolChain: masterVolume,
  _velmoraDryChain: busNamed("dry"),
  _velmoraFxChain: busNamed("fx"),
  _velmoraSynthChain: busNamed("synth"),
  _velmoraRegisterBus: registerBus,
  _velmoraGetBusNames: busNames,
});
