import { open } from "node:fs/promises";
import type { Page } from "playwright-core";
import { wavFile } from "../tools/wavFile.mjs";

/** That of a browser without a sound card: at another one, no sample would come as it is written. */
const RATE = 44_100;
/** The highest of a sample of 16 bits: Chromium reads it as 1. */
const FULL = 32_767;

/**
 * A stereo sound that counts its samples: the left channel has the lower digits of each one's number, the right the
 * higher. So whoever listens knows to the sample where it is, and hears whatever is left out or said twice.
 */
export async function writeNumbered(path: string, seconds: number): Promise<void> {
  const count = seconds * RATE;
  const head = wavFile([], RATE, 2);
  head.writeUInt32LE(head.length - 8 + count * 4, 4);
  head.writeUInt32LE(count * 4, 40);
  const file = await open(path, "w");
  await file.write(head);
  for (let from = 0; from < count; from += RATE * 10) {
    const samples = new Int16Array(Math.min(RATE * 10, count - from) * 2);
    for (let index = 0; index < samples.length / 2; index++) {
      const number = from + index + 1;
      samples[2 * index] = number % FULL;
      samples[2 * index + 1] = Math.floor(number / FULL);
    }
    await file.write(new Uint8Array(samples.buffer));
  }
  await file.close();
}

/** Which sample of the file a page hears, and when. */
export interface Heard {
  /** Ms since 1970 by the page's clock, as it leaves the device. */
  readonly at: number;
  /** Ms from its trigger to what is heard first of it. */
  readonly wait: number;
  /** Seconds of the file. */
  readonly place: number;
}

export interface Listener {
  /** The first sample after silence, once it has come. */
  onset(): Promise<Heard>;
  now(): Promise<Heard | null>;
  /** How often it did not go on with the next sample. */
  breaks(): Promise<number>;
  /** How often it was silent for a moment, or went on elsewhere. One that catches up with others leaves out single samples. */
  gaps(): Promise<number>;
  reset(): Promise<void>;
}

/** A sound that has one of the page's buses for itself. */
export async function listenTo(page: Page, bus: "Dry" | "Synth", uid: string): Promise<Listener> {
  const ear = `heard${bus}`;
  await page.evaluate(listen, { bus, uid, full: FULL });
  const hear = (expression: string) => page.evaluate(`${ear}.${expression}`);
  return {
    async onset() {
      await page.waitForFunction(`${ear}.first`);
      return (await hear(`tell(${ear}.first)`)) as Heard;
    },
    now: async () => (await hear(`tell(${ear}.last)`)) as Heard | null,
    breaks: async () => (await hear("breaks.length")) as number,
    gaps: async () => (await hear("gaps")) as number,
    async reset() {
      await hear("reset()");
    },
  };
}

interface Sample {
  readonly time: number;
  /** When it was heard first after silence. */
  readonly onset?: number;
  readonly number: number;
}

/** Runs in the page. */
async function listen({ bus, uid, full }: { bus: string; uid: string; full: number }): Promise<void> {
  const page = globalThis as unknown as Record<string, { gain: GainNode }> & { sharedAudioCtx: AudioContext };
  const audio = page.sharedAudioCtx;
  // A sound that is faded in says its numbers wrong at first.
  const counter = `registerProcessor("counter${bus}", class extends AudioWorkletProcessor {
    next = 0;
    quiet = 1e9;
    steady = 0;
    told = 0;
    onset = null;
    process([[left, right]]) {
      for (let index = 0; index < 128; index++) {
        const low = left ? left[index] : 0, high = (right || left || [])[index] || 0;
        const number = Math.round(low * ${full}) + Math.round(high * ${full}) * ${full};
        if (low === 0 && high === 0) { this.quiet++; continue; }
        const time = (currentFrame + index) / sampleRate;
        if (this.quiet > sampleRate / 20) this.onset = time;
        if (number === this.next) this.steady++;
        else {
          // While one piece gives way to another, many numbers are wrong.
          if (this.onset === null && this.steady > 100) this.port.postMessage({ kind: "break", time, number, expected: this.next });
          this.steady = 0;
        }
        this.quiet = 0;
        this.next = number + 1;
        if (this.onset !== null && this.steady > 100) {
          this.port.postMessage({ kind: "first", time, number, onset: this.onset });
          this.onset = null;
        } else if (this.steady > 100 && time > this.told + 0.1) {
          this.port.postMessage({ kind: "last", time, number });
          this.told = time;
        }
      }
      return true;
    }
  });`;
  await audio.audioWorklet.addModule(URL.createObjectURL(new Blob([counter], { type: "text/javascript" })));
  let asked = 0;
  addEventListener("velmora:audio", (event) => {
    const { detail } = event as CustomEvent<{ uid: string; state: string }>;
    if (detail.uid === uid && detail.state === "play") asked = audio.currentTime;
  });
  const node = new AudioWorkletNode(audio, `counter${bus}`);
  const heard = {
    // Else the browser lets it go.
    node,
    first: null as Sample | null,
    last: null as Sample | null,
    breaks: [] as Sample[],
    gaps: 0,
    reset() {
      heard.gaps = 0;
      heard.first = heard.last = null;
      heard.breaks = [];
    },
    tell(sample: Sample | null) {
      if (!sample) return null;
      const { contextTime = 0, performanceTime = 0 } = audio.getOutputTimestamp();
      const at = performance.timeOrigin + performanceTime + (sample.time - contextTime) * 1000;
      const wait = ((sample.onset ?? asked) - asked) * 1000;
      return { at, wait, place: (sample.number - 1) / audio.sampleRate };
    },
  };
  node.port.onmessage = ({ data }) => {
    const { last } = heard;
    const passed = last ? (data.time - last.time) * audio.sampleRate : 0;
    if (last && data.kind !== "break" && Math.abs(data.number - last.number - passed) > passed * 0.01)
      heard.gaps++;
    if (last && data.kind === "first") heard.gaps++;
    if (data.kind !== "break") heard.last = data;
    if (data.kind === "first") heard.first ??= data;
    if (data.kind === "break") heard.breaks.push(data);
  };
  Reflect.set(globalThis, `heard${bus}`, heard);
  page[`_velmora${bus}Chain`]!.gain.connect(node).connect(audio.destination);
}
