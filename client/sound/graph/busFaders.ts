/*
 * Binds faders of the score to levels, pans, filters and sends of the buses. Each connecting
 * function picks an audio parameter and a curve, and hands them to `follow`, which keeps one
 * subscription per control name in `ends`. From then on each number from the fader passes through
 * the curve and glides the parameter there. The bindings last until the control is bound again or
 * let go, or another project comes.
 */
import { subscribe } from "../../control/paramBus.ts";
import { publish } from "../../core/pageGlobals.ts";
import { onProject } from "../../state/projectLife.ts";
import { sharedAudioCtx } from "./audioContext.ts";
import { glide } from "./build.ts";
import { allBuses, busNamed, fxOutput, getBus, masterVolume, panOf, synthOutput } from "./buses.ts";
import { MOST_SENT, toFrequency, toLevel, toPan, toResonance } from "./faderCurves.ts";

/** Lets faders of the score move the buses. A bus's control follows one fader: the one bound last. */

const ends = new Map<string, () => void>();
// Without this, a fader of the next piece with the same uid would move what the last piece had
// bound.
onProject("another", () => {
  for (const end of ends.values()) end();
  ends.clear();
});

/** What is bound is known by `control`; a fader says where it stands, from 0 to 1, on its channel "t". */
function follow(control: string, faderUid: string, move: (t: number) => void): void {
  // The old subscription must end before its entry is overwritten, since nothing else holds the
  // function that ends it.
  ends.get(control)?.();
  ends.set(
    control,
    subscribe(`${faderUid}.t`, (t) => {
      // The channel may carry other things than numbers, and NaN or an infinite value would make
      // the audio parameter throw.
      if (typeof t === "number" && Number.isFinite(t)) move(t);
    }),
  );
}

function letGo(control: string): void {
  ends.get(control)?.();
  ends.delete(control);
}

/**
 * The label is also the key of the binding. So `connectFxGain` and `connectBusGain("fx")` both use
 * "fx gain" and replace each other.
 */
function followLevel(label: string, { gain }: GainNode, faderUid: string, min = 0, max = 1): void {
  follow(label, faderUid, (t) => glide(gain, toLevel(t, min, max), sharedAudioCtx));
  console.log(`[masterBus] ${label} bound to ${faderUid}.t [${min}–${max}]`);
}

function connectMasterGain(faderUid: string, min?: number, max?: number): void {
  followLevel("master vol", masterVolume.gain, faderUid, min, max);
}

function connectFxGain(faderUid: string, min?: number, max?: number): void {
  followLevel("fx gain", fxOutput, faderUid, min, max);
}

function connectSynthGain(faderUid: string, min?: number, max?: number): void {
  followLevel("synth gain", synthOutput, faderUid, min, max);
}

/**
 * An unknown name gets the dry bus from `getBus`, whereas pan, filter and sends bind nothing then.
 */
export function connectBusGain(busName: string, faderUid: string, min?: number, max?: number): void {
  followLevel(`${busName} gain`, getBus(busName), faderUid, min, max);
}

export function connectBusPan(busName: string, faderUid: string): void {
  const pan = panOf(busName);
  if (pan) follow(`${busName} pan`, faderUid, (t) => glide(pan, toPan(t), sharedAudioCtx));
  else {
    // An earlier binding under this name ends too, so a failed call leaves no old fader in charge.
    letGo(`${busName} pan`);
    console.warn(`[masterBus] no pan node for bus: ${busName}`);
  }
}

/** Lets two faders move the filters of all buses, also of those that come later. */
export function connectMasterFilter(freqUid: string, qUid: string): void {
  // The buses are gone through at each move of the fader, not once at binding: a bus registered
  // later joins in with the next value. These keys differ from those of a single bus, so its own
  // filter faders stay bound as well, and the latest move counts.
  follow("all frequencies", freqUid, (t) => {
    for (const { filter } of allBuses()) glide(filter.frequency, toFrequency(t), sharedAudioCtx);
  });
  follow("all resonances", qUid, (t) => {
    for (const { filter } of allBuses()) glide(filter.Q, toResonance(t), sharedAudioCtx);
  });
  console.log(`[masterBus] LP filter → all buses  freq:${freqUid}.t  Q:${qUid}.t`);
}

function connectBusFilter(busName: string, freqFaderUid: string, qFaderUid: string): void {
  const filter = busNamed(busName)?.filter;
  // Both go before the bus is looked at, so an unknown name also ends what was bound to it.
  letGo(`${busName} frequency`);
  letGo(`${busName} resonance`);
  if (!filter) return;
  follow(`${busName} frequency`, freqFaderUid, (t) =>
    glide(filter.frequency, toFrequency(t), sharedAudioCtx),
  );
  follow(`${busName} resonance`, qFaderUid, (t) => glide(filter.Q, toResonance(t), sharedAudioCtx));
}

export function connectBusReverb(busName: string, faderUid: string, min = 0, max = MOST_SENT): void {
  followSend(`${busName} reverb`, busNamed(busName)?.reverbSend, faderUid, [min, max]);
}

function connectBusDelay(busName: string, faderUid: string, min = 0, max = MOST_SENT): void {
  followSend(`${busName} delay`, busNamed(busName)?.delaySend, faderUid, [min, max]);
}

/**
 * Reverb and delay differ only in the gain they hand in. It is undefined for an unknown bus, and
 * the control is then let go.
 */
function followSend(
  control: string,
  send: GainNode | undefined,
  faderUid: string,
  [min, max]: readonly [number, number],
): void {
  if (send) follow(control, faderUid, (t) => glide(send.gain, toLevel(t, min, max), sharedAudioCtx));
  else letGo(control);
}

// Several of these functions are not exported, so other code reaches them only by these global
// names.
publish({
  _velmoraConnectMasterGain: connectMasterGain,
  _velmoraConnectFxGain: connectFxGain,
  _velmoraConnectSynthGain: connectSynthGain,
  _velmoraConnectBusGain: connectBusGain,
  _velmoraConnectBusPan: connectBusPan,
  _velmoraConnectMasterFilter: connectMasterFilter,
  _velmoraConnectBusFilter: connectBusFilter,
  _velmoraConnectBusReverb: connectBusReverb,
  _velmoraConnectBusDelay: connectBusDelay,
});
