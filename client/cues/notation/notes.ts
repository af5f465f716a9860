import { sendOSC } from "../../control/oscOutput.ts";
import { dispatchCue } from "../../engine/dispatchCue.ts";
import { parsePitch } from "../../parser/pitch.ts";
import type { Gliss } from "./engraving/gliss.ts";
import { flashNote } from "./flash.ts";
import {
  answers,
  describePitch,
  type FireSource,
  glissMessage,
  type NotePayload,
  noteMessage,
  type OscEvent,
} from "./noteMessage.ts";
import { editsOf, type NoteSample, staveEditsIn } from "./savedEdits.ts";

/** A drawn notehead that can be played. */
export interface ArmedNote {
  readonly element: SVGGElement;
  readonly payload: NotePayload;
  /** Middle of the head, in the notation's own units. */
  readonly x: number;
  readonly y: number;
  /** Where its OSC messages go, with {s} and {i} still in it. */
  readonly address: string;
  readonly answersClicks: boolean;
  /** Fires of the glisses that begin here. */
  readonly glisses: (() => void)[];
  /** The playhead was beyond it at the last look; undefined until the first one after drawing or a jump. */
  passed: boolean | undefined;
}

export type NoteIdentity = Pick<NotePayload, "uid" | "staveIdx" | "index">;

const armedNotes = new WeakMap<Element, ArmedNote>();

/** The playable note that an element belongs to. */
export function noteAt(target: EventTarget | null): ArmedNote | undefined {
  const head = target instanceof Element ? target.closest(".notation-note") : null;
  return head ? armedNotes.get(head) : undefined;
}

/** Makes a notehead playable; one whose pitch nobody can read stays silent. */
export function armNote(
  element: SVGGElement,
  pitchText: string,
  place: NoteIdentity,
  { address, answersClicks }: Pick<ArmedNote, "address" | "answersClicks">,
): ArmedNote | undefined {
  const pitch = parsePitch(pitchText);
  if (!pitch) return undefined;
  const payload = { ...place, ...describePitch(pitch) };
  const [x, y] = ["data-cx", "data-cy"].map((name) => Number(element.getAttribute(name)));
  const note: ArmedNote = {
    element,
    payload,
    x: x!,
    y: y!,
    address,
    answersClicks,
    glisses: [],
    passed: undefined,
  };
  armedNotes.set(element, note);
  if (answersClicks) element.style.cursor = "pointer";
  return note;
}

export function armGliss({ id, style, from, to }: Gliss, notes: readonly ArmedNote[]): void {
  const [start, end] = [from, to].map(({ index }) => notes.find(({ payload }) => payload.index === index));
  if (!start || !end) return;
  const ends = { id, style, from: start.payload, to: end.payload, distance: Math.abs(end.x - start.x) };
  start.glisses.push(() => send(glissMessage(ends, start.address), false));
}

/** What passes over a note plays it, and each gliss that begins there, also where the note itself is silent. */
export function playNote(note: ArmedNote, source: "playhead" | "probe"): void {
  fireNote(note, source);
  for (const fireGliss of note.glisses) {
    try {
      fireGliss();
    } catch (error) {
      console.warn("[notation gliss osc] fire failed:", error);
    }
  }
}

export function fireNote({ element, payload, address }: ArmedNote, source: FireSource): void {
  const { uid, staveIdx, index, pitchName, midi, freq } = payload;
  const edits = staveEditsIn(editsOf(uid), staveIdx);
  if (!answers(source, index, edits)) return;
  const message = noteMessage(payload, address, edits.noteheadStyles?.[index]);
  send(message, source === "click");
  flashNote(element);
  const sample = edits.samples?.[index];
  if (sample) void playSample(sample, payload);
  console.log(
    `[notation] ${uid} note ${index} ${pitchName} midi=${midi} freq=${freq} → ${message.addr} (${source})`,
  );
}

/** A click happens on one page alone; what the playhead or an object plays, every page plays. */
function send({ addr, args }: OscEvent, own: boolean): void {
  sendOSC({ type: "osc_trigger", addr, args: [...args], own }, { immediate: true });
}

async function playSample(sample: NoteSample, { uid, staveIdx, index }: NotePayload): Promise<void> {
  const { src, gain, speed } = typeof sample === "string" ? { src: sample } : sample;
  if (!src) return;
  const stave = staveIdx === undefined ? "" : `-s${staveIdx}`;
  const voice = `notation-${uid}${stave}-${index}-${Date.now().toString(36)}`;
  const amp = typeof gain === "number" ? gain : 1;
  // Without a limit of voices, fast repeats never cut each other off.
  const params = { src, uid: voice, amp, speed: typeof speed === "number" ? speed : 1, poly: 0 };
  const written = { src, uid: voice, amp, loop: 1, fadeIn: 0, fadeOut: 0, toggle: false };
  try {
    await dispatchCue({ type: "cueAudio", ...written, params }, { element: null });
  } catch (error) {
    console.warn("[notation sample fire] handleAudioCue failed:", error);
  }
}
