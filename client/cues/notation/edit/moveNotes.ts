import type { Scope } from "../../../core/scope.ts";
import { type DrawnNotation, notationAround, notationOf } from "../hosts.ts";
import { settleNotes } from "../playheadPass.ts";
import { editsOf, type NotationSavedEntry, saveEdits, staveEditsIn, withStaveEdits } from "../savedEdits.ts";
import { mergeEdits } from "./mergeEdits.ts";

/** A notehead that the performer has taken hold of. */
export interface GrabbedNote {
  readonly notation: DrawnNotation;
  /** In a system alone. */
  readonly stave: number | undefined;
  readonly index: number;
}

/** The notehead as it is drawn now. */
export function headOf({ notation: { host }, stave, index }: GrabbedNote): Element | null | undefined {
  const within = stave === undefined ? "" : `[data-stave-index="${stave}"] `;
  return notationOf(host)?.group.querySelector(`${within}[data-note-index="${index}"]`);
}

export function noteUnder(target: EventTarget | null): GrabbedNote | undefined {
  const head = target instanceof Element ? target.closest(".notation-note") : null;
  const notation = head && notationAround(head);
  if (!notation) return undefined;
  const stave = head.closest(".velmora-notation-stave")?.getAttribute("data-stave-index");
  return {
    notation,
    stave: stave ? Number(stave) : undefined,
    index: Number(head.getAttribute("data-note-index")),
  };
}

/** Pixels that a tap may drift. */
const DRIFT = 4;

export interface MoveAnswer {
  onMoved(): void;
  onTap(note: GrabbedNote): void;
}

/** Lets the noteheads of all notations be moved along their stave until the scope ends. A press without a move is a tap. */
export function moveNotes(scope: Scope, answer: MoveAnswer): void {
  const { signal } = scope;
  document.addEventListener(
    "pointerdown",
    (event) => {
      const note = event.button > 0 ? undefined : noteUnder(event.target);
      if (!note) return;
      keepForUs(event);
      followHand(note, event, scope.child(), answer);
    },
    { capture: true, signal },
  );
  // The score would otherwise begin to scroll under the finger.
  document.addEventListener("touchstart", (event) => noteUnder(event.target) && keepForUs(event), {
    capture: true,
    passive: false,
    signal,
  });
}

export function keepForUs(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function followHand(grabbed: GrabbedNote, start: PointerEvent, scope: Scope, answer: MoveAnswer): void {
  const { notation, stave, index } = grabbed;
  const toNotation = notation.group.getScreenCTM()?.inverse();
  if (!toNotation) return;
  const saved = editsOf(notation.uid);
  const { noteOffsets = {} } = staveEditsIn(saved, stave);
  const drawnX = () => Number(headOf(grabbed)?.getAttribute("data-cx"));
  const from = drawnX();
  const home = from - (noteOffsets[index] ?? 0);
  const withNoteAt = (x: number) =>
    withStaveEdits(saved, stave, { noteOffsets: { ...noteOffsets, [index]: x - home } });
  let moved: NotationSavedEntry | undefined;

  const on = (type: "pointermove" | "pointerup" | "pointercancel", listener: (event: PointerEvent) => void) =>
    window.addEventListener(type, (event) => event.pointerId === start.pointerId && listener(event), {
      capture: true,
      signal: scope.signal,
    });
  on("pointermove", ({ clientX, clientY }) => {
    const [dx, dy] = [clientX - start.clientX, clientY - start.clientY];
    if (!moved && Math.hypot(dx, dy) < DRIFT) return;
    notation.render(withNoteAt(from + toNotation.a * dx + toNotation.c * dy));
    // The drawing keeps notes off the clef, and what it did is what counts.
    moved = withNoteAt(drawnX());
  });
  on("pointerup", () => {
    scope.dispose();
    if (!moved) return answer.onTap(grabbed);
    // Others may have gone on meanwhile.
    const edits = mergeEdits(saved, moved, editsOf(notation.uid));
    if (edits) saveEdits(notation.uid, edits);
    settleNotes(notation.render());
    answer.onMoved();
  });
  on("pointercancel", () => {
    scope.dispose();
    settleNotes(notation.render());
  });
}
