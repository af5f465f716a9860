/*
 * Shows and moves the faders of a mixer panel, translating between fader positions and the values
 * on the audio nodes. Reading goes to the live parameters each time, so no copy of a position is
 * kept here. Setting runs the curve the other way and then glides the parameter there. A send at
 * 0.5 becomes a gain of 0.15, and reads back as 0.5.
 */
import { publish } from "../../core/pageGlobals.ts";
import { sharedAudioCtx } from "./audioContext.ts";
import { glide } from "./build.ts";
import { busNamed, getBus, masterVolume, panOf } from "./buses.ts";
import {
  fromFrequency,
  fromLevel,
  fromResonance,
  MOST_SENT,
  toFrequency,
  toLevel,
  toResonance,
} from "./faderCurves.ts";

/** The buses for a mixer panel: every value from 0 to 1, and pans from -1 to 1. */

function get(bus: string) {
  // A bus without a strip reads as an open filter, no resonance and nothing sent.
  const strip = busNamed(bus);
  return {
    gain: fromLevel(getBus(bus).gain.value),
    pan: panOf(bus)?.value ?? 0,
    freq: strip ? fromFrequency(strip.filter.frequency.value) : 1,
    q: strip ? fromResonance(strip.filter.Q.value) : 0,
    reverb: strip ? fromLevel(strip.reverbSend.gain.value, MOST_SENT) : 0,
    delay: strip ? fromLevel(strip.delaySend.gain.value, MOST_SENT) : 0,
  };
}

function getMaster() {
  return { gain: fromLevel(masterVolume.gain.gain.value), pan: masterVolume.pan.pan.value };
}

/**
 * Whatever was still planned for the gain is dropped first, so that it cannot pull against the new
 * glide.
 */
function setLevel({ gain }: GainNode, t: number): void {
  gain.cancelScheduledValues(sharedAudioCtx.currentTime);
  move(gain, toLevel(t));
}

/**
 * Without a parameter, as for a bus that has no strip, the move does nothing.
 */
function move(parameter: AudioParam | undefined, value: number): void {
  if (parameter) glide(parameter, value, sharedAudioCtx);
}

publish({
  _mixerAPI: {
    get,
    getMaster,
    setGain: (bus: string, t: number) => setLevel(getBus(bus), t),
    setPan: (bus: string, value: number) => move(panOf(bus), value),
    setFreq: (bus: string, t: number) => move(busNamed(bus)?.filter.frequency, toFrequency(t)),
    setQ: (bus: string, t: number) => move(busNamed(bus)?.filter.Q, toResonance(t)),
    setReverb: (bus: string, t: number) => move(busNamed(bus)?.reverbSend.gain, toLevel(t, 0, MOST_SENT)),
    setDelay: (bus: string, t: number) => move(busNamed(bus)?.delaySend.gain, toLevel(t, 0, MOST_SENT)),
    setMasterGain: (t: number) => setLevel(masterVolume.gain, t),
    setMasterPan: (value: number) => move(masterVolume.pan.pan, value),
  },
});
