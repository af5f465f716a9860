import { thisMoment } from "../../control/oscOutput.ts";
import { isBy } from "../../core/happening.ts";
import { send } from "../../core/room.ts";
import { emitCueComplete } from "../../engine/cueCompletion.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { holdNote, keepNote, noteEnded } from "../../engine/heldNotes.ts";
import type { CueOf } from "../../parser/ast.ts";
import { cueParameter, readWord } from "../../parser/cueParameter.ts";
import { scoreWindowFor } from "../../score/scoreWindow.ts";
import { sampleLook } from "../../score/visualSample.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { watchPresses } from "../../ui/presses.ts";
import { type MidiNote, readNote } from "./midiNote.ts";

/**
 * `midi(dur:0.5)` plays its element as a note, the higher it stands the higher. Every page plays what the playhead
 * fires, and the room lets one of them be heard; a click happens on one page alone.
 */
function playNote(cue: CueOf<"cueMidi">, element: Element | null): void {
  if (!element) return;
  const frame = scoreWindowFor(element);
  const box = element.getBoundingClientRect();
  if (frame.width === 0 || frame.height === 0 || (box.width === 0 && box.height === 0)) return;
  const note = readNote(cue.args, sampleLook({ box, transform: "", opacity: 1, fill: "none" }, frame));
  if (!note) {
    console.warn("[midi] Not a note:", cue.args);
    return;
  }
  const own = isBy("hand");
  const say = (what: MidiNote) => send("midi_note", { ...what, ...thisMoment(), own });
  console.log("[midi] →", note);
  say(note);
  emitCueComplete("midi", "midi");
  const seconds = Number(cueParameter(cue, "dur"));
  const end = () => say({ ...note, vel: 0, gate: 0 });
  const name = `midi ${note.ch} ${note.note}`;
  if (seconds > 0) holdNote(seconds, end);
  else if (note.gate) keepNote(name, end);
  else noteEnded(name);
}

defineCue("cueMidi", {
  /** `midi(…, trig:click)` plays on a click too. */
  found({ element, cue }) {
    if (readWord(cue, "trig") !== "click") return undefined;
    const click = () => void byHand(() => fireCue(cue, { element }));
    watchPresses(element, scopeOf(element), { click });
    return undefined;
  },
  fire: (cue, { element }) => playNote(cue, element),
});
