import type { AudioInput } from "./audioInput.ts";
import { type BitDepth, encodeWAV } from "./encodeWAV.ts";
import type { RecordingFormat } from "./formats.ts";
import { getWorkletBlobUrl, type ProcessorMessage } from "./recorderProcessor.ts";

/** A finished recording. */
export interface Take {
  /** The file as it was recorded. That of a long take is written only when it is needed. */
  readonly write: () => Blob;
  readonly format: RecordingFormat;
  /** The recorded samples; null when there are none, or the browser cannot read its own file. */
  readonly sound: AudioBuffer | null;
  /** Of the input, from 0. */
  readonly inputs: readonly number[];
  /** Null for a file that the browser has written. */
  readonly bitDepth: BitDepth | null;
}

/** A recording that runs. */
export interface Capture {
  finish(bitDepth: BitDepth): Promise<Take>;
}

type Block = readonly Float32Array[];

/** Frames of each block where the page's own thread records. */
const BLOCK_FRAMES = 4096;
/** How long the audio thread may take for its last word. */
const LAST_WORD_MS = 500;
const COMPRESSED_BITS_PER_SECOND = 256_000;
const CHUNK_MS = 100;

export function beginCapture(
  input: AudioInput,
  format: RecordingFormat,
  inputs: readonly number[],
): Promise<Capture> {
  return format.ownEncoder ? captureSamples(input, format, inputs) : captureFile(input, format, inputs);
}

/** These channels as they are, whatever is chosen meanwhile. */
async function captureSamples(
  input: AudioInput,
  format: RecordingFormat,
  inputs: readonly number[],
): Promise<Capture> {
  const blocks: Block[] = [];
  const keep = (block: Block) => void blocks.push(block);
  const { output, end } = input.tap(inputs);
  const stop = await recordInWorklet(output, inputs.length, keep).catch((error) => {
    console.warn("[recorder] No audio worklet, so the page records by itself:", error);
    return recordOnPage(output, inputs.length, keep);
  });
  return {
    async finish(bitDepth) {
      await stop();
      end();
      const sound = join(blocks, inputs.length, input.context.sampleRate);
      const samples = () => (sound ? channelsOf(sound) : inputs.map(() => new Float32Array()));
      const write = () => encodeWAV(samples(), input.context.sampleRate, bitDepth);
      return { write, format, sound, inputs, bitDepth };
    },
  };
}

/** All that has been said until the end is kept, also what the page has had no time for. */
async function recordInWorklet(source: AudioNode, channels: number, keep: (block: Block) => void) {
  const { context } = source;
  await context.audioWorklet.addModule(getWorkletBlobUrl());
  const node = new AudioWorkletNode(context, "recorder-processor", {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    channelCount: channels,
    channelCountMode: "explicit",
    channelInterpretation: "discrete",
  });
  let over = () => {};
  node.port.onmessage = ({ data }: MessageEvent<ProcessorMessage>) => {
    if (data.type === "samples") keep(data.data);
    else over();
  };
  run(source, node);
  return async () => {
    await new Promise<void>((resolve) => {
      over = resolve;
      node.port.postMessage({ command: "stop" });
      setTimeout(resolve, LAST_WORD_MS);
    });
    node.port.onmessage = null;
    node.disconnect();
  };
}

function recordOnPage(source: AudioNode, channels: number, keep: (block: Block) => void) {
  const node = source.context.createScriptProcessor(BLOCK_FRAMES, channels, channels);
  node.onaudioprocess = ({ inputBuffer }) => keep(channelsOf(inputBuffer).map((samples) => samples.slice()));
  run(source, node);
  return async () => {
    node.onaudioprocess = null;
    node.disconnect();
  };
}

/** Has a node run, unheard: only what leads to the output does. */
function run(source: AudioNode, node: AudioNode): void {
  source
    .connect(node)
    .connect(new GainNode(source.context, { gain: 0 }))
    .connect(source.context.destination);
}

/** The one copy of a long recording. */
function join(blocks: Block[], channels: number, sampleRate: number): AudioBuffer | null {
  const length = blocks.reduce((sum, [first]) => sum + (first?.length ?? 0), 0);
  if (length === 0) return null;
  const sound = new AudioBuffer({ length, numberOfChannels: channels, sampleRate });
  const joined = channelsOf(sound);
  let at = 0;
  for (const block of blocks) {
    for (const [channel, samples] of joined.entries()) samples.set(block[channel]!, at);
    at += block[0]!.length;
  }
  blocks.length = 0;
  return sound;
}

/** Asked for anew each time: browsers take away samples that were held before they were played. */
export function channelsOf(sound: AudioBuffer): Float32Array<ArrayBuffer>[] {
  return Array.from({ length: sound.numberOfChannels }, (_, channel) => sound.getChannelData(channel));
}

/** The browser's own recorder takes the input whole and at its own level. */
async function captureFile(
  { stream, context }: AudioInput,
  format: RecordingFormat,
  inputs: readonly number[],
): Promise<Capture> {
  const { mime } = format;
  const quality = mime.includes("wav") ? {} : { audioBitsPerSecond: COMPRESSED_BITS_PER_SECOND };
  const recorder = new MediaRecorder(stream, { mimeType: mime, ...quality });
  const chunks: Blob[] = [];
  recorder.addEventListener("dataavailable", ({ data }) => {
    if (data.size > 0) chunks.push(data);
  });
  const stopped = new Promise((resolve) => recorder.addEventListener("stop", resolve));
  recorder.start(CHUNK_MS);
  return {
    async finish() {
      // It stops by itself when the microphone goes.
      if (recorder.state !== "inactive") recorder.stop();
      await stopped;
      const blob = new Blob(chunks, { type: mime });
      const sound = await decode(blob, context.sampleRate).catch((error) => {
        console.warn("[Recorder] Could not decode for waveform preview:", error);
        return null;
      });
      return { write: () => blob, format, sound, inputs, bitDepth: null };
    },
  };
}

async function decode(file: Blob, sampleRate: number): Promise<AudioBuffer> {
  return new OfflineAudioContext(1, 1, sampleRate).decodeAudioData(await file.arrayBuffer());
}
