import type { PointerPlace } from "../../ui/drag.ts";
import { annotations, type NoteFields } from "../annotations.ts";
import { registerCreator } from "../creating.ts";
import { setEditMode } from "../editMode.ts";
import { type NoteDraft, openNoteEditor } from "../editors/noteEditor.ts";
import { ulidLike } from "../lists/ownAuthor.ts";
import { newScope } from "../newScope.ts";
import { readScoreGrid } from "../scorePoints.ts";
import { isScoreNote, type Note, type ScoreNote } from "./notePin.ts";

/** New notes begin with what the last one had. */
let lastFontSize = 12;

export function openEditForExisting(note: ScoreNote, place: PointerPlace): void {
  const { id, text, scope, style, trigger = null } = note;
  const put = annotations.writer();
  edit(id, place, {
    draft: { text, scope, fontSize: style?.fontSize ?? lastFontSize, trigger },
    save(draft) {
      // Where somebody has moved it meanwhile, there it stays. Where somebody has deleted it, it comes back.
      const now = annotations.get(id);
      put(id, write(now && isScoreNote(now) ? now : note, draft));
    },
    remove: () => put(id, null),
  });
}

function writeNewNote(place: PointerPlace, target: Element): void {
  const at = readScoreGrid()?.worldAt(place);
  if (!at) return;
  const id = ulidLike();
  const put = annotations.writer();
  edit(id, place, {
    draft: { text: "", scope: newScope(), fontSize: lastFontSize, trigger: null },
    save(draft) {
      if (!draft.text && !draft.trigger) return;
      const now = Date.now();
      const elementId = target.closest("[id]")?.id || null;
      const fields: NoteFields = {
        id,
        text: "",
        scope: "local",
        createdAt: now,
        updatedAt: now,
        anchor: { mode: "scroll", pageId: null, elementId },
        placement: { space: "score", ...at },
      };
      put(id, write(fields, draft));
    },
  });
}

interface Editing {
  readonly draft: NoteDraft;
  save(draft: NoteDraft): void;
  remove?(): void;
}

function edit(id: string, { clientX: x, clientY: y }: PointerPlace, { draft, save, remove }: Editing): void {
  openNoteEditor({
    id,
    place: { x, y },
    draft,
    ...(remove && { remove }),
    save(written) {
      lastFontSize = written.fontSize;
      save(written);
    },
    close(isByEscape) {
      if (!isByEscape) setEditMode(false);
    },
  });
}

function write(fields: NoteFields, { text, scope, fontSize, trigger }: NoteDraft): Note {
  const note = { ...fields, text, scope, style: { ...fields.style, fontSize } };
  return trigger ? { ...note, kind: "trigger", trigger } : { ...note, kind: "text", trigger: null };
}

registerCreator("annotation", writeNewNote);
