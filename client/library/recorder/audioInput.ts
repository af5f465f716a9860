import { resumeByItself } from "../../sound/graph/returns.ts";
import { AS_HEARD } from "../../sound/microphone.ts";

/** The device's microphone, or whatever the system records from, in an audio graph of its own. */
export interface AudioInput {
  readonly context: AudioContext;
  readonly stream: MediaStream;
  readonly channelCount: number;
  /** False once somebody has pulled the plug, or taken the permission back. */
  isLive(): boolean;
  /** 1 leaves the level as it is. */
  setGain(gain: number): void;
  /** Connects these channels alone, in their order and each at its full level. */
  tap(channels: readonly number[]): Tap;
  close(): void;
}

export interface Tap {
  readonly output: AudioNode;
  end(): void;
}

/** Asks the performer for the microphone, when the browser does. Without a rate, the system's own is taken. */
export async function openInput(sampleRate?: number): Promise<AudioInput> {
  const rate = sampleRate === undefined ? {} : { sampleRate: { ideal: sampleRate } };
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { ...AS_HEARD, ...rate } });
  try {
    return await buildGraph(stream, sampleRate);
  } catch (error) {
    letGo(stream);
    throw error;
  }
}

async function buildGraph(stream: MediaStream, sampleRate?: number): Promise<AudioInput> {
  const { context, source } = connectTo(stream, sampleRate);
  // Nothing else wakes it where no press has come before.
  await context.resume();
  resumeByItself(context);
  const level = new GainNode(context);
  source.connect(level);
  const count = stream.getAudioTracks()[0]?.getSettings().channelCount;
  return {
    context,
    stream,
    channelCount: count ?? 1,
    isLive: () => stream.getTracks().every(({ readyState }) => readyState === "live"),
    setGain(gain) {
      level.gain.value = gain;
    },
    tap(channels) {
      const all = count ?? 2;
      const split = new ChannelSplitterNode(context, { numberOfOutputs: all });
      const output = new ChannelMergerNode(context, { numberOfInputs: channels.length });
      for (const [index, channel] of channels.entries()) {
        split.connect(output, Math.min(channel, all - 1), index);
      }
      level.connect(split);
      return {
        output,
        end() {
          level.disconnect(split);
          output.disconnect();
        },
      };
    },
    close() {
      letGo(stream);
      if (context.state !== "closed") void context.close();
    },
  };
}

/** Some browsers connect a microphone only at its own rate. */
function connectTo(stream: MediaStream, sampleRate?: number) {
  const context = new AudioContext(sampleRate === undefined ? {} : { sampleRate });
  try {
    return { context, source: new MediaStreamAudioSourceNode(context, { mediaStream: stream }) };
  } catch (error) {
    void context.close();
    if (sampleRate === undefined) throw error;
    return connectTo(stream);
  }
}

function letGo(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
