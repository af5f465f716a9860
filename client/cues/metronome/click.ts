import { audioTimeAt } from "../../sound/audioClock.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { SILENCE } from "../../sound/graph/build.ts";
import { masterOutput } from "../../sound/graph/buses.ts";

const PEAK = 0.08;
/** Seconds from its start. */
const PEAK_AT = 0.003;
const SILENT_AT = 0.05;
const END_AT = 0.06;
/** Seconds in which a metronome falls silent. */
const STOP_SECONDS = 0.03;

/** Several metronomes are told apart by their pitch, in Hz, which their names give them. */
export function pitchOf(uid: string): number {
  let hash = 0;
  for (let index = 0; index < uid.length; index++) hash = uid.charCodeAt(index) + ((hash << 5) - hash);
  return 300 + (Math.abs(hash) % 400);
}

export interface Clicks {
  /** Lets a click be heard at an instant of the page's clock; the first of a bar is higher. */
  play(instant: number, isFirst: boolean): void;
  /** Takes back the clicks that are still to come. */
  takeBack(): void;
  end(): void;
}

export function makeClicks(uid: string): Clicks {
  const pitch = pitchOf(uid);
  let output = openOutput();
  const takeBack = () => {
    closeOutput(output);
    output = openOutput();
  };
  // While the page is muted, its audio clock stands: what was placed there would be heard at some moment after it.
  sharedAudioCtx.addEventListener("statechange", takeBack);
  return {
    takeBack,
    play(instant, isFirst) {
      if (sharedAudioCtx.state !== "running") return;
      buildClick(sharedAudioCtx, isFirst ? 2 * pitch : pitch, audioTimeAt(instant)).connect(output);
    },
    end() {
      sharedAudioCtx.removeEventListener("statechange", takeBack);
      closeOutput(output);
    },
  };
}

function openOutput(): GainNode {
  const output = new GainNode(sharedAudioCtx);
  output.connect(masterOutput);
  return output;
}

function closeOutput(output: GainNode): void {
  output.gain.setTargetAtTime(0, sharedAudioCtx.currentTime, STOP_SECONDS / 5);
  setTimeout(() => output.disconnect(), STOP_SECONDS * 1000);
}

export function buildClick(audio: BaseAudioContext, frequency: number, at: number): AudioNode {
  const tone = new OscillatorNode(audio, { frequency });
  const level = new GainNode(audio, { gain: 0 });
  level.gain.setValueAtTime(SILENCE, at);
  level.gain.exponentialRampToValueAtTime(PEAK, at + PEAK_AT);
  level.gain.exponentialRampToValueAtTime(SILENCE, at + SILENT_AT);
  tone.connect(level);
  tone.start(at);
  tone.stop(at + END_AT);
  return level;
}
