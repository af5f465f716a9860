import { laterThanPlace } from "../control/drawnPlace.ts";
import { callOff, runAfter } from "../core/runAfter.ts";
import { isCorrection, onRelocate } from "../transport/jumps/relocate.ts";
import { onStopped } from "./stopCue.ts";

/** What ends the notes that outside instruments hold for this page. */
const ends = new Set<() => void>();

/** Ends a note after its seconds, or earlier: nobody plays on where it began, or everything is stopped. */
export function holdNote(seconds: number, end: () => void): void {
  const endThere = laterThanPlace(seconds, end);
  const finish = () => {
    callOff(timer);
    if (ends.delete(finish)) endThere();
  };
  const timer = runAfter(seconds * 1000, finish);
  ends.add(finish);
}

function endAll(): void {
  for (const end of [...ends]) end();
}

onRelocate(({ cause }) => {
  if (!isCorrection(cause)) endAll();
});
onStopped((uid) => {
  if (uid === null) endAll();
});
