import { publish } from "../../core/pageGlobals.ts";
import { meetingTimeOf } from "../../engine/meetingTime.ts";
import { registerSounds } from "../../engine/sounds.ts";
import type { ParamsOf } from "../../parser/ast.ts";
import { isAudioAwake, sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { getBus } from "../../sound/graph/buses.ts";
import { takeStartToken } from "../../sound/startToken.ts";
import { voiceEvent } from "../../sound/voices/voices.ts";
import { wakeFor } from "../../sound/wakeFor.ts";
import { drawNumber } from "./ranges.ts";
import { hushSynths, onSynth, SynthVoice } from "./synthVoice.ts";

/** The voices that sound, the oldest first: a cue's only one under its uid, others under the uid, "__" and a number. */
export const activeSynthVoices = new Map<string, SynthVoice>();

/** Seconds in which a voice makes room for the next one of its cue. */
const REPLACED = 0.005;
/** Silence after which the page may sound again. */
const HELD_MS = 100;

export interface SynthOrder {
  readonly uid: string;
  readonly params: ParamsOf<"cueSynth">;
  /** What carries the cue, and shows its sound. */
  readonly element: Element | null;
  /** A performer's hand fired it, not the playhead. */
  readonly isByHand?: boolean | undefined;
  /** Seconds since it has begun for all others: it joins in there. */
  readonly missed?: number | undefined;
}

let made = 0;

/**
 * Starts a voice, in this very call when the page may sound. A click on a cue that sounds ends it, or with `toggle:0`
 * gives it its new values; `poly:` allows several voices.
 */
export async function playSynth(order: SynthOrder): Promise<SynthVoice | null> {
  const isWanted = takeStartToken(order.element, order.uid);
  if (!isAudioAwake() && !(await wakeFor(order.uid))) return null;
  return isWanted() ? answer(order) : null;
}

function answer(order: SynthOrder): SynthVoice | null {
  const { uid, params, element, isByHand } = order;
  const most = Math.floor(drawNumber(params["poly"]) ?? 0);
  const voices = voicesOf(uid);
  if (isByHand && voices.length > 0) {
    if (toggles(params)) {
      for (const voice of voices) voice.stop();
      return null;
    }
    const [voice] = voices;
    if (most <= 0 && voice) {
      voice.update(params, element);
      return voice;
    }
  }
  if (most > 0) {
    for (const voice of voices.slice(0, Math.max(0, voices.length - most + 1))) voice.stop();
    return start(`${uid}__${made++}`, order);
  }
  for (const voice of voices) voice.stop(REPLACED);
  return start(uid, order);
}

function start(key: string, { uid, params, element, isByHand, missed = 0 }: SynthOrder): SynthVoice {
  const voice = new SynthVoice({ uid: key, cueUid: uid, params, element, output: getBus("synth") });
  activeSynthVoices.set(key, voice);
  voice.start(element && !isByHand && !missed ? meetingTimeOf(element) : null, missed);
  return voice;
}

function toggles({ toggle }: ParamsOf<"cueSynth">): boolean {
  return toggle !== false && toggle !== 0 && toggle !== "0";
}

function voicesOf(uid: string): SynthVoice[] {
  return [...activeSynthVoices.values()].filter(({ cueUid }) => cueUid === uid);
}

/** Ends all synths, and holds every sound of the page for a moment. */
async function nukeSynthAudio(): Promise<void> {
  hushSynths();
  await sharedAudioCtx.suspend();
  setTimeout(() => void sharedAudioCtx.resume(), HELD_MS);
}

onSynth((voice, { state }) => {
  const { uid, sound } = voice;
  if (state === "start") voiceEvent.tell({ uid, file: "", state: "play" });
  if (state !== "stop" && state !== "silenced") return;
  console.log(`[synth] stopSingleVoice uid=${uid}, kind=${sound.source.kind}, wave=${sound.source.wave}`);
  if (activeSynthVoices.get(uid) !== voice) return;
  activeSynthVoices.delete(uid);
  voiceEvent.tell({ uid, file: "", state: "stop" });
});
registerSounds({
  keys: () => activeSynthVoices.keys(),
  uidOf: (key) => activeSynthVoices.get(key)?.cueUid ?? key,
  elementOf: (key) => activeSynthVoices.get(key)?.element,
  stop: (key, fade) => activeSynthVoices.get(key)?.stop(fade),
});
publish({ activeSynthVoices, stopAllSynths: hushSynths, nukeSynthAudio });
