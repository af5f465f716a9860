import type { Scope } from "../../../core/scope.ts";
import { type DrawnNotation, notationAround } from "../hosts.ts";
import { settleNotes } from "../playheadPass.ts";
import { changeStaveEdits, type StaveEdits, staveEditsOf } from "../savedEdits.ts";

/** A notehead that the performer has taken hold of. */
export interface GrabbedNote {
  readonly notation: DrawnNotation;
  /** In a system alone. */
  readonly stave: number | undefined;
  readonly index: number;
}

/** How far along the notation a notehead is drawn. */
function drawnX({ group }: DrawnNotation, { stave, index }: GrabbedNote): number {
  const within = stave === undefined ? "" : `[data-stave-index="${stave}"] `;
  return Number(group.querySelector(`${within}[data-note-index="${index}"]`)?.getAttribute("data-cx"));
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

/**
 * Lets the noteheads of all notations be moved along their stave until the scope ends. A press that moves nothing
 * is a tap.
 */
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

function keepForUs(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function followHand(grabbed: GrabbedNote, start: PointerEvent, scope: Scope, answer: MoveAnswer): void {
  const { notation, stave, index } = grabbed;
  const toNotation = notation.group.getScreenCTM()?.inverse();
  if (!toNotation) return;
  const { noteOffsets = {} } = staveEditsOf(notation.uid, stave);
  const from = drawnX(notation, grabbed);
  const home = from - (noteOffsets[index] ?? 0);
  const noteAt = (x: number): StaveEdits => ({ noteOffsets: { ...noteOffsets, [index]: x - home } });
  let moved: StaveEdits | undefined;

  const on = (type: "pointermove" | "pointerup" | "pointercancel", listener: (event: PointerEvent) => void) =>
    window.addEventListener(type, (event) => event.pointerId === start.pointerId && listener(event), {
      capture: true,
      signal: scope.signal,
    });
  on("pointermove", ({ clientX, clientY }) => {
    const [dx, dy] = [clientX - start.clientX, clientY - start.clientY];
    if (!moved && Math.hypot(dx, dy) < DRIFT) return;
    const wanted = noteAt(from + toNotation.a * dx + toNotation.c * dy);
    const drawn = notation.render(stave === undefined ? wanted : { [`stave_${stave}`]: wanted });
    // The drawing keeps notes off the clef, and what it did is what counts.
    moved = noteAt(drawnX(drawn, grabbed));
  });
  on("pointerup", () => {
    scope.dispose();
    if (!moved) return answer.onTap(grabbed);
    changeStaveEdits(notation.uid, stave, moved);
    settleNotes(notation.render());
    answer.onMoved();
  });
  on("pointercancel", () => {
    scope.dispose();
    settleNotes(notation.render());
  });
}
