/*
 * Extends the ordinary note form for a written note: a row of accidentals and a delete button are
 * put at the top of its body, above the notehead choice. An accidental goes out through `onAlter`
 * and a deletion through `onDelete`, while the other fields still answer through `onChange` with
 * the whole settings.
 */
import { buildNotePanel, signChoice } from "../edit/notePanel.ts";
import type { NoteSettings } from "../edit/noteSettings.ts";
import { GLYPH_OF } from "../engraving/accidental.ts";

/** The settings of a note that performers have written: those of any note, its accidental, and its end. */
export function buildWrittenNotePanel(
  about: { readonly title: string; readonly isLast: boolean; readonly semitones: number },
  settings: NoteSettings,
  answer: {
    onChange(settings: NoteSettings): void;
    onAlter(semitones: number): void;
    onDelete(): void;
    onClose(): void;
  },
): HTMLFormElement {
  const panel = buildNotePanel(about, settings, answer);
  const body = panel.querySelector(".vlm-dialog-body")!;
  const signs = [...GLYPH_OF].map(([semitones, glyph]) => [String(semitones), glyph] as const);
  body.insertAdjacentHTML("afterbegin", signChoice("Accidental", "radio", "accidental", signs));
  const accidentals = body.firstElementChild!;
  for (const field of accidentals.querySelectorAll("input")) {
    field.checked = Number(field.value) === about.semitones;
    field.addEventListener("change", (event) => {
      // The event would bubble to the form, whose own listener would then answer `onChange` as
      // well.
      event.stopPropagation();
      answer.onAlter(Number(field.value));
    });
  }
  const end = document.createElement("button");
  Object.assign(end, { type: "button", className: "button notation-delete", textContent: "Delete note" });
  end.addEventListener("click", answer.onDelete);
  accidentals.after(end);
  return panel;
}
