/*
 * Listens to the events of synth voices from the moment it is loaded, and sends those of cues that
 * ask for it, with fields that depend on the state.
 */
import { sendOSC } from "../../control/oscOutput.ts";
import { drawNumber } from "./ranges.ts";
import { onSynth } from "./synthVoice.ts";

/** `osc:1`, or an address of its own, lets outside software hear what a synth does. */
onSynth(({ params, sound, lifetime }, event) => {
  const addr = params["oscAddr"] ?? params["oscaddr"];
  // An address is enough by itself, even with `osc` at 0 or left out.
  if (event.state === "silenced" || !(addr || (drawNumber(params["osc"]) ?? 0) > 0)) return;
  const { amp, source } = sound;
  const pitch = sound.pitchOf(event.state === "step" ? event.step : null);
  // A rest is sent as 0; a chord or noise has no single frequency, so `freq` stays undefined.
  const freq = pitch === "rest" ? 0 : typeof pitch === "number" ? pitch : undefined;
  const uid = params["uid"];
  const about = {
    ...({ type: "osc_synth", state: event.state, timestamp: Date.now() } as const),
    ...(uid !== undefined && { uid: String(uid).trim() }),
    ...(addr && { addr: String(addr) }),
  };
  switch (event.state) {
    case "start":
      sendOSC({ ...about, wave: source.wave, freq, amp, lifetime });
      break;
    case "update":
      sendOSC({ ...about, amp, lifetime });
      break;
    case "step":
      sendOSC({ ...about, freq, amp, dur: event.step.length });
      break;
    case "stop":
      sendOSC({ ...about, rel: event.release });
  }
});
