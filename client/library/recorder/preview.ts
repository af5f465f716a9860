/*
 * Builds the panel in which a finished take is heard, trimmed and brought to a level. The edits
 * are kept beside the take as trim, gain and start; playing, drawing and the result read them, and
 * the recorded samples are not written to. Showing a take first drops the edits of the one before,
 * and clearing also hides the panel. While something plays, a layout watcher carries its level to
 * the meter and its place to the cursor. The result is encoded only when its write function is
 * called, and the end of the scope stops playing.
 */
import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { outlineOf } from "../../sound/buffers/outline.ts";
import { extractPeaks, type PeakEnvelopes } from "../../sound/displays/peaks.ts";
import { button } from "../../ui/dialogCard.ts";
import { watchHold } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { channelsOf, type Take } from "./capture.ts";
import { drawWaveform } from "./drawWaveform.ts";
import { type BitDepth, encodeWAV } from "./encodeWAV.ts";
import type { LevelMeter } from "./levelMeter.ts";
import { type Playback, playTake } from "./playTake.ts";
import { decibels, peakOf } from "./readPeaks.ts";
import { describeTake, describeTrim } from "./takeTexts.ts";
import { framesOf, isTrimmed, moveEdge, shareWithin, type Trim, WHOLE } from "./trim.ts";

/** Decibels, when no number stands in the field. */
const USUAL_PEAK = -1;
const MOST_COLUMNS = 2000;
const USUAL_COLUMNS = 400;

/** A file that is written when it is needed. */
export interface TakeFile {
  readonly mimeType: string;
  readonly write: () => Blob;
}

export interface TakePreview {
  readonly section: HTMLElement;
  show(take: Take): void;
  /** Without a take there is nothing to see. */
  clear(): void;
  isShown(): boolean;
  /** The take as it was recorded, or what has been made of it, as a WAV file. */
  result(): TakeFile | null;
}

/** Lets a take be heard, cut at both ends and brought to a level. Its samples stay as they are until it is used. */
export function makePreview(meter: LevelMeter, recordAgain: () => void, scope: Scope): TakePreview {
  let take: Take | null = null;
  let peaks: PeakEnvelopes | null = null;
  let bitDepth: BitDepth = 24;
  let trim: Trim = WHOLE;
  /** Of the take as it was recorded. */
  let peak = 0;
  /** By which normalising multiplies it; null while it has not been normalised. */
  let gain: number | null = null;
  /** Where playing begins, as a share of what is kept. */
  let start = 0;
  // Null while nothing plays: the play button, the box and the layout watcher all go by this.
  let playback: Playback | null = null;

  const facts = element("div", { class: "take-facts" }, "Preview Recording");
  const canvas = element("canvas");
  const shades = [element("div", { class: "take-shade" }), element("div", { class: "take-shade" })] as const;
  const handles = {
    from: element("div", { class: "take-handle", title: "Start", "data-edge": "from" }),
    to: element("div", { class: "take-handle", title: "End", "data-edge": "to" }),
  };
  const cursor = element("div", { class: "take-cursor", hidden: true });
  const box = element("div", { class: "take-box" }, canvas, ...shades, handles.from, handles.to, cursor);
  const times = element("div", { class: "take-times" });
  const target = element("input", {
    type: "number",
    min: "-20",
    max: "0",
    step: "0.5",
    value: "-6",
    "aria-label": "Peak in dB",
  });
  const highest = element("output");
  const undo = button("Undo", () => normalise(null));
  const play = button("▶ Play", () => (playback ? stop() : begin()));
  const section = element(
    "div",
    { class: "take-preview", hidden: true },
    facts,
    box,
    times,
    element(
      "div",
      { class: "take-level" },
      button("Normalize", () => normalise(wantedPeak())),
      undo,
      element("label", {}, "Peak: ", target, " dB"),
      highest,
    ),
    element("div", { class: "take-buttons" }, play, button("⏺ Record Again", recordAgain)),
  );

  // Turns decibels into a factor of full scale: -6 gives 10 ** (-6 / 20), about 0.5, and 0 gives
  // 1.
  const wantedPeak = () =>
    10 ** ((Number.isNaN(target.valueAsNumber) ? USUAL_PEAK : target.valueAsNumber) / 20);
  const seconds = () => take?.sound?.duration ?? 0;

  function normalise(wanted: number | null): void {
    // A silent take, or one without samples, has a peak of 0, and dividing by it would give no
    // usable gain. Otherwise a peak of 0.25 and a wanted 0.5 make a gain of 2.
    if (peak === 0) return;
    gain = wanted === null ? null : wanted / peak;
    playback?.setGain(gain ?? 1);
    draw();
  }

  function draw(): void {
    undo.hidden = gain === null;
    const level = peak * (gain ?? 1);
    highest.value = `Peak: ${level === 0 ? "—" : decibels(level).toFixed(1)} dB`;
    drawWaveform(canvas, peaks, gain ?? 1);
  }

  function placeHandles(): void {
    const [before, after] = shades;
    handles.from.style.left = before.style.width = `${trim.from * 100}%`;
    handles.to.style.left = after.style.left = `${trim.to * 100}%`;
    times.textContent = describeTrim(trim, seconds());
  }

  // A share of the box's width, and so of the whole take. It falls below 0 or above 1 when a drag
  // leaves the box.
  function pointAt(clientX: number): number {
    const { left, width } = box.getBoundingClientRect();
    return (clientX - left) / width;
  }

  function showCursor(share: number | null): void {
    cursor.hidden = share === null;
    // The share counts within the kept part, while the cursor stands in the whole box: with a trim
    // from 0.2 to 0.6, a share of 0.5 lands at 40%.
    if (share !== null) cursor.style.left = `${(trim.from + share * (trim.to - trim.from)) * 100}%`;
  }

  function begin(): void {
    if (!take) return;
    // The end may be reported after another playback has begun, so the callback stops only the one
    // that it belongs to.
    const begun = playTake(take, { trim, start, gain: gain ?? 1 }, () => {
      if (playback === begun) stop();
    });
    playback = begun;
    play.textContent = "⏹ Stop";
  }

  function stop(): void {
    // Scope, reset and clicks call this without asking whether anything plays.
    if (!playback) return;
    playback.end();
    playback = null;
    play.textContent = "▶ Play";
    meter.rest();
    showCursor(null);
  }

  for (const edge of ["from", "to"] as const) {
    watchHold(handles[edge], scope, () => ({
      move({ clientX }) {
        // A playback under way keeps the trim that it was given; the new one counts from the next
        // start.
        trim = moveEdge(trim, edge, pointAt(clientX));
        placeHandles();
      },
      end() {},
    }));
  }
  box.addEventListener("click", ({ clientX }) => {
    // Without samples there is no length to seek in: such a file plays whole.
    if (!take?.sound) return;
    start = shareWithin(trim, pointAt(clientX));
    const wasPlaying = playback !== null;
    stop();
    // Stopping hides the cursor, so it has to be shown afterwards. Playing then goes on from the
    // new place.
    showCursor(start);
    if (wasPlaying) begin();
  });
  scope.add(stop);
  scope.add(
    watchLayout(() => {
      if (!playback) return undefined;
      // What is heard is read here, and the page is changed only in the function that is returned.
      const { peak: heard, share } = playback.look();
      return () => {
        // It may have ended between the look and this.
        if (!playback) return;
        meter.show(heard);
        showCursor(share);
      };
    }),
  );

  const reset = () => {
    stop();
    trim = WHOLE;
    gain = null;
    start = 0;
    showCursor(null);
  };
  return {
    section,
    show(finished) {
      reset();
      take = finished;
      // A take that names no bit depth goes by the last one that did, at first 24. Resetting
      // leaves this alone.
      bitDepth = finished.bitDepth ?? bitDepth;
      const { sound } = finished;
      // The loudest channel decides, so that one gain brings all channels to the level without
      // changing their balance.
      peak = sound ? Math.max(...channelsOf(sound).map(peakOf)) : 0;
      // The section has to be visible before its box is measured: a hidden one has no width and
      // would get the usual columns.
      section.hidden = false;
      section.toggleAttribute("data-unreadable", !sound);
      // A box 900 pixels wide gets 900 columns, one of 3000 gets 2000, and one without a width
      // gets 400.
      const columns = Math.min(MOST_COLUMNS, Math.round(box.clientWidth) || USUAL_COLUMNS);
      peaks = sound && extractPeaks(outlineOf(sound), columns, { normalize: false });
      facts.textContent = sound ? describeTake(finished, sound, bitDepth) : "Preview Recording";
      draw();
      placeHandles();
      section.scrollIntoView({ block: "nearest" });
    },
    clear() {
      reset();
      take = null;
      section.hidden = true;
    },
    isShown: () => take !== null,
    result() {
      if (!take) return null;
      const { write, format, sound } = take;
      // An untouched take keeps the file and type of its recording. Once normalised it becomes a
      // WAV file, even if the gain comes to 1.
      if (!sound || (gain === null && !isTrimmed(trim))) return { mimeType: format.mime, write };
      // Trim, gain and depth are fixed now, because the file may be written long after the preview
      // was cleared or has received another take.
      const [from, to] = framesOf(trim, sound.length);
      const level = gain ?? 1;
      const depth = bitDepth;
      return {
        mimeType: "audio/wav",
        write() {
          // These are views into the take's samples, not copies. The gain is applied with map,
          // which fills new arrays, so the take can still be played and edited as it was.
          const kept = channelsOf(sound).map((samples) => samples.subarray(from, to));
          const samples = level === 1 ? kept : kept.map((channel) => channel.map((sample) => sample * level));
          return encodeWAV(samples, sound.sampleRate, depth);
        },
      };
    },
  };
}
