import { reasonOf } from "../../core/askServer.ts";
import { watchLayout } from "../../core/frame.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { type AudioInput, openInput, type Tap } from "./audioInput.ts";
import { beginCapture, type Take } from "./capture.ts";
import type { BitDepth } from "./encodeWAV.ts";
import type { RecordingFormat } from "./formats.ts";
import type { LevelMeter } from "./levelMeter.ts";
import { readPeaks } from "./readPeaks.ts";
import { getWorkletBlobUrl } from "./recorderProcessor.ts";

const COUNTDOWN_SECONDS = 5;
const TAKE_RATE = 48_000;
const TICK_MS = 100;

/** Between "waiting" and "counting" the microphone opens; between "recording" and "waiting" the take is written. */
export type RecorderPhase = "waiting" | "opening" | "counting" | "recording" | "writing";

/** The dialog around the recorder: what is chosen in it, and where the recorder shows itself. */
export interface RecorderDialog {
  readonly meter: LevelMeter;
  gain(): number;
  /** Channels of the input, from 0. */
  inputs(): readonly number[];
  format(): RecordingFormat;
  bitDepth(): BitDepth;
  /** Null: until it is stopped. */
  limitMs(): number | null;
  /** The input has so many channels. */
  offerInputs(count: number): void;
  show(phase: RecorderPhase, time: string): void;
  say(text: string): void;
  /** Takes a finished take, also of a recorder that was running as the dialog closed. */
  finish(take: Take, startedAt: number): void;
}

export interface Recorder {
  /** Opens the input, so that levels can be set. */
  monitor(): Promise<void>;
  /** Begins a take, unless one is under way. */
  start(): Promise<void>;
  /** Ends a take, or the countdown to it. */
  stop(): void;
  /** The dialog says another one by now. */
  followGain(): void;
  followInputs(): void;
  isBusy(): boolean;
}

/** Records one take after the other from the microphone, until the scope ends. */
export function makeRecorder(dialog: RecorderDialog, scope: Scope): Recorder {
  let phase: RecorderPhase = "waiting";
  let input: AudioInput | null = null;
  let ear: { readonly tap: Tap; readonly peak: () => number } | null = null;
  let stop = () => {};
  /** Counts how often the input was asked for: only the last answer counts. */
  let requests = 0;

  const enter = (next: RecorderPhase, time: string) => {
    phase = next;
    dialog.show(next, time);
  };

  async function open(sampleRate?: number): Promise<AudioInput> {
    closeInput();
    const request = ++requests;
    const opened = await openInput(sampleRate);
    if (scope.signal.aborted || request !== requests) {
      opened.close();
      throw new Error("The microphone is no longer needed.");
    }
    input = opened;
    if (opened.channelCount > 1) dialog.offerInputs(opened.channelCount);
    followGain();
    followInputs();
    return opened;
  }

  function closeInput(): void {
    input?.close();
    input = ear = null;
    dialog.meter.rest();
  }

  const followGain = () => input?.setGain(dialog.gain());

  /** Has the meter follow the chosen inputs. A take that runs keeps those that it has begun with. */
  function followInputs(): void {
    if (!input) return;
    ear?.tap.end();
    const inputs = dialog.inputs();
    const tap = input.tap(inputs);
    ear = { tap, peak: readPeaks(tap.output, inputs.length) };
  }

  async function monitor(): Promise<void> {
    try {
      await open();
      if (phase === "waiting") dialog.say("Set levels, then click to record");
    } catch (error) {
      if (scope.signal.aborted || phase !== "waiting") return;
      console.warn("[recorder] The microphone cannot be heard:", error);
      dialog.say("Click to start recording (mic access needed)");
    }
  }

  async function start(): Promise<void> {
    if (phase !== "waiting") return;
    enter("opening", "0:00");
    try {
      const isReady = input?.context.sampleRate === TAKE_RATE && input.isLive();
      const ready = input && isReady ? input : await open(TAKE_RATE);
      // Else the first notes would wait for it.
      void ready.context.audioWorklet?.addModule(getWorkletBlobUrl()).catch(() => {});
      if (await countDown()) await record(ready);
      else if (!scope.signal.aborted) dialog.say("Click to start recording");
    } catch (error) {
      if (scope.signal.aborted) return;
      console.error("[recording] The take failed:", error);
      enter("waiting", "0:00");
      dialog.say(`Error: ${reasonOf(error, "Could not access microphone")}`);
    } finally {
      closeInput();
      stop = () => {};
    }
  }

  /** Answers false when it was stopped. */
  function countDown(): Promise<boolean> {
    dialog.say("Get ready...");
    return new Promise((resolve) => {
      let left = COUNTDOWN_SECONDS;
      enter("counting", String(left));
      const over = (isReady: boolean) => {
        clearInterval(timer);
        if (!isReady) enter("waiting", "0:00");
        resolve(isReady);
      };
      const timer = setInterval(() => {
        left--;
        if (left === 0) over(true);
        else enter("counting", String(left));
      }, 1000);
      stop = () => over(false);
    });
  }

  async function record(from: AudioInput): Promise<void> {
    if (!from.isLive()) throw new Error("The microphone has gone.");
    const startedAt = Date.now();
    const format = dialog.format();
    const time = () => formatRecordingTime(Date.now() - startedAt);
    enter("recording", time());
    dialog.say(format.ownEncoder ? "Recording (WAV)..." : "Recording...");
    const running = makeScope();
    const stopped = new Promise<void>((resolve) => running.add(resolve));
    stop = running.dispose;
    const limit = dialog.limitMs() ?? Number.POSITIVE_INFINITY;
    const timer = setInterval(() => {
      enter("recording", time());
      if (Date.now() - startedAt >= limit) stop();
    }, TICK_MS);
    running.add(() => clearInterval(timer));
    // Somebody has pulled the plug.
    for (const track of from.stream.getTracks()) track.addEventListener("ended", stop);

    const capture = await beginCapture(from, format, dialog.inputs()).catch((error) => {
      stop();
      throw error;
    });
    await stopped;
    const length = time();
    enter("writing", length);
    const take = await capture.finish(dialog.bitDepth());
    enter("waiting", length);
    dialog.finish(take, startedAt);
  }

  scope.add(() => {
    stop();
    // A take that is being written closes it by itself.
    if (phase !== "recording" && phase !== "writing") closeInput();
  });
  scope.add(
    watchLayout(() => {
      const peak = ear?.peak();
      return peak === undefined ? undefined : () => dialog.meter.watch(peak);
    }),
  );
  return { monitor, start, stop: () => stop(), followGain, followInputs, isBusy: () => phase !== "waiting" };
}

function formatRecordingTime(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}
