import { formatPitchName, midiToFreq, type Pitch, pitchToMidi } from "../../parser/pitch.ts";
import type { StaveEdits } from "./savedEdits.ts";

/** What set off a note: a click or press, the playhead, or an object that passed over it. */
export type FireSource = "click" | "playhead" | "probe";

/** What a note tells outside software about itself. */
export interface NotePayload {
  readonly uid: string;
  /** In a system alone. */
  readonly staveIdx?: number;
  readonly index: number;
  readonly midi: number;
  readonly freq: number;
  readonly cents: number;
  readonly pitchName: string;
}

export interface OscEvent {
  readonly addr: string;
  readonly args: readonly (number | string)[];
}

export function describePitch(pitch: Pitch): Pick<NotePayload, "midi" | "freq" | "cents" | "pitchName"> {
  const midi = pitchToMidi(pitch);
  return { midi, freq: midiToFreq(midi), cents: pitch.cents, pitchName: formatPitchName(pitch) };
}

/** `address` may hold {i} for the note's index and, in a system, {s} for the stave's. */
export function noteMessage(note: NotePayload, address: string, notehead = "filled"): OscEvent {
  const { staveIdx, index, pitchName } = note;
  const sound = [places(note.midi, 4), places(note.freq, 4), Math.trunc(note.cents)];
  return staveIdx === undefined
    ? { addr: address.replaceAll("{i}", String(index)), args: [index, ...sound, notehead, pitchName] }
    : {
        addr: address.replaceAll("{s}", String(staveIdx)).replaceAll("{i}", String(index)),
        args: [staveIdx, index, ...sound, pitchName],
      };
}

export interface GlissEnds {
  readonly id?: string | number;
  readonly style?: string;
  readonly from: NotePayload;
  readonly to: NotePayload;
  /** Between the two noteheads, in the notation's own units. */
  readonly distance: number;
}

export function glissMessage(
  { id = "", style = "straight", from, to, distance }: GlissEnds,
  address: string,
): OscEvent {
  const glissAddress = address.endsWith("/note")
    ? `${address.slice(0, -"/note".length)}/gliss`
    : `${address}-gliss`;
  return {
    addr: glissAddress.replaceAll("{i}", String(from.index)),
    args: [
      String(id),
      ...[from.midi, to.midi, from.freq, to.freq].map((value) => places(value, 4)),
      places(distance, 2),
      style,
      from.pitchName,
      to.pitchName,
    ],
  };
}

/** Whether a note answers this source. Switches of the note come before those of its stave; objects always play. */
export function answers(source: FireSource, index: number, edits: StaveEdits): boolean {
  if (source === "probe") return true;
  const [own, all] =
    source === "click"
      ? [edits.oscClickOverrides?.[index], edits.oscClickDefault]
      : [edits.oscPlayheadOverrides?.[index], edits.oscPlayheadDefault];
  return [own, all].find((value) => typeof value === "boolean") ?? true;
}

function places(value: number, count: number): number {
  return Number(value.toFixed(count));
}
