import { stepOf } from "../../common/scoreEvent.ts";
import { during, happening, later } from "../core/happening.ts";
import { callOff, runAfter } from "../core/runAfter.ts";
import { isCorrection, onRelocate } from "../transport/jumps/relocate.ts";
import { onStopped } from "./stopCue.ts";

/** What ends the notes that outside instruments hold for this page. */
const ends = new Set<() => void>();
/** What ends the notes that last until another cue ends them, by the name that both cues give the note. */
const lasting = new Map<string, () => void>();

/** Makes the end a later stage of the event that has begun the note, so that the room can tell the two apart. */
function endOf(end: () => void, seconds = 0): () => void {
  const { event } = happening();
  return during({ event: event && stepOf(event, "end") }, () => later(end, seconds));
}

/** Ends a note after its seconds, or earlier: nobody plays on where it began, or everything is stopped. */
export function holdNote(seconds: number, end: () => void): void {
  const endThere = endOf(end, seconds);
  const finish = () => {
    callOff(timer);
    if (ends.delete(finish)) endThere();
  };
  const timer = runAfter(seconds * 1000, finish);
  ends.add(finish);
}

/** Holds a note until `noteEnded`, which another cue says, or until nobody plays on where it began. */
export function keepNote(name: string, end: () => void): void {
  lasting.set(name, endOf(end));
}

export function noteEnded(name: string): void {
  lasting.delete(name);
}

function endAll(): void {
  const held = [...ends, ...lasting.values()];
  lasting.clear();
  for (const end of held) end();
}

onRelocate(({ cause }) => {
  if (!isCorrection(cause)) endAll();
});
onStopped((uid) => {
  if (uid === null) endAll();
});
