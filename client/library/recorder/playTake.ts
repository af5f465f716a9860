import type { Take } from "./capture.ts";
import { readPeaks } from "./readPeaks.ts";
import { framesOf, type Trim } from "./trim.ts";

export interface Playback {
  setGain(gain: number): void;
  /** What is heard at the moment: its highest sample, and where it is in the kept part, as a share. */
  look(): { readonly peak: number; readonly share: number | null };
  end(): void;
}

interface PlaybackOptions {
  readonly trim: Trim;
  /** Where it begins, as a share of the kept part. */
  readonly start: number;
  readonly gain: number;
}

/** Plays a take apart from the score, also while that is muted. A file without samples plays whole. */
export function playTake(take: Take, { trim, start, gain }: PlaybackOptions, onOver: () => void): Playback {
  const { sound } = take;
  const context = new AudioContext();
  const level = new GainNode(context, { gain });
  const peak = readPeaks(level, sound?.numberOfChannels ?? 2);
  level.connect(context.destination);
  const source = sound
    ? playSamples(context, sound, { trim, start })
    : playFile(context, URL.createObjectURL(take.write()), onOver);
  source.node.connect(level);
  source.node.addEventListener("ended", onOver);
  return {
    setGain(next) {
      level.gain.value = next;
    },
    look: () => ({ peak: peak(), share: source.share() }),
    end() {
      source.node.removeEventListener("ended", onOver);
      source.end();
      void context.close();
    },
  };
}

interface Source {
  readonly node: AudioNode;
  share(): number | null;
  end(): void;
}

function playSamples(
  context: AudioContext,
  sound: AudioBuffer,
  { trim, start }: Omit<PlaybackOptions, "gain">,
): Source {
  const [from, to] = framesOf(trim, sound.length);
  const length = (to - from) / sound.sampleRate;
  const node = new AudioBufferSourceNode(context, { buffer: sound });
  const begun = context.currentTime;
  node.start(begun, from / sound.sampleRate + start * length, length * (1 - start));
  return {
    node,
    share: () => Math.min(1, start + (context.currentTime - begun) / length),
    end: () => node.stop(),
  };
}

function playFile(context: AudioContext, address: string, onOver: () => void): Source {
  const player = new Audio(address);
  player.addEventListener("ended", onOver);
  player.play().catch((error) => {
    console.warn("[recorder] The recording cannot be played:", error);
    onOver();
  });
  return {
    node: new MediaElementAudioSourceNode(context, { mediaElement: player }),
    share: () => null,
    end() {
      player.removeEventListener("ended", onOver);
      player.pause();
      URL.revokeObjectURL(address);
    },
  };
}
