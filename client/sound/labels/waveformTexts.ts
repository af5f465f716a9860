/*
 * Composes the two texts of a waveform from plain values, without touching the page. Both leave
 * out what is missing or usual, so a bare sound shows little more than its file name.
 * `getPlaybackClientsFromEl` reads the list of clients in the form that the header takes.
 */
import type { CueValue } from "../../parser/ast.ts";
import { fmtNum, formatOverlayValue } from "./valueTexts.ts";

/** What a waveform says of its sound: a headline that always shows, and details that performers can hide. */

export interface SoundHeader {
  /** Kind of the audio object that plays; a cue of the score has none. */
  readonly audioObjectType?: CueValue | undefined;
  readonly audioObjectLabel?: CueValue | undefined;
  readonly filename?: string | undefined;
  readonly playbackClients?: readonly string[] | null | undefined;
}

export interface SoundDetails {
  readonly filename?: string | undefined;
  readonly amp?: CueValue | undefined;
  readonly loop?: CueValue | undefined;
  readonly speed?: CueValue | undefined;
  readonly pan?: CueValue | undefined;
  /** Seconds, as the fades. */
  readonly inPt?: number | undefined;
  readonly outPt?: number | undefined;
  readonly fadeIn?: number | undefined;
  readonly fadeOut?: number | undefined;
  /** Given for what has several voices. */
  readonly poly?: number | undefined;
}

export function buildAudioInfoHeader(header: SoundHeader): string {
  const { audioObjectType, audioObjectLabel, filename, playbackClients } = header;
  const clients = playbackClients?.length ? ` → ${playbackClients.join(", ")}` : "";
  // `pool/bowl.wav` gives `bowl.wav`. A name that ends in a slash has an empty last piece and is
  // shown whole.
  const file = filename ? filename.split("/").at(-1) || filename : "";
  // A label without a type is not shown.
  if (!audioObjectType) return `${file}${clients}`;
  const label = audioObjectLabel ? ` [${String(audioObjectLabel).toUpperCase()}]` : "";
  return `${audioObjectType}${label}${clients}${file && ` - ${file}`}`;
}

export function buildAudioInfoDetails(details: SoundDetails): string {
  const { filename, amp, loop, speed, pan, poly } = details;
  // The text "1" counts as 1. A pattern or random value becomes NaN, which equals no usual value,
  // so it is shown.
  const isGiven = (value: CueValue | undefined, usual: number) =>
    value !== undefined && value !== null && Number(value) !== usual;
  const isEndless = loop === 0 || loop === Number.POSITIVE_INFINITY;
  // Nothing for a time that is left out, 0 or negative; 0.5 gives `fade-in:0.5s`.
  const seconds = (label: string, value = 0) => value > 0 && `${label}:${fmtNum(value)}s`;
  const parts = [
    filename,
    isGiven(amp, 1) && `amp:${formatOverlayValue(amp)}`,
    isGiven(loop, 1) && `loop:${isEndless ? "inf" : loop}`,
    isGiven(speed, 1) && `speed:${formatOverlayValue(speed)}`,
    isGiven(pan, 0) && `pan:${formatOverlayValue(pan)}`,
    seconds("in", details.inPt),
    seconds("out", details.outPt),
    seconds("fade-in", details.fadeIn),
    seconds("fade-out", details.fadeOut),
    poly !== undefined && `poly:${poly || "inf"}`,
  ];
  // Drops the parts that came out as false, undefined or empty, so no bar stands alone.
  return parts.filter(Boolean).join(" | ");
}

/** The clients that an audio object names on its element. */
export function getPlaybackClientsFromEl(element: Element | null): readonly string[] | null {
  // Text that is not JSON gives null, as does a missing element or attribute, which is read as the
  // JSON word `null`.
  try {
    const clients: unknown = JSON.parse(element?.getAttribute("data-playback-clients") ?? "null");
    return Array.isArray(clients) ? clients.map(String) : null;
  } catch {
    return null;
  }
}
