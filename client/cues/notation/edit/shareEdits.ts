import { onConnect, onMessage, send } from "../../../core/room.ts";
import { announce } from "../../../core/windowEvents.ts";
import { project } from "../../../state/project.ts";
import { drawnNotations } from "../hosts.ts";
import { settleNotes } from "../playheadPass.ts";
import { type NotationSavedEntry, readEdits, savedEdits } from "../savedEdits.ts";

/**
 * The room keeps a list of the edited notations of each project, so that an edit shows on every screen and is
 * there again the next day.
 */
interface EditedNotation {
  readonly uid: string;
  readonly edits: NotationSavedEntry;
}

const SYNC_EVENT = "velmora-notation-cues-sync";

/** Edits that the room has not heard of, made while the page was alone. */
let isAhead = false;

export function shareEdits(): void {
  if (!project.currentProject) return;
  const cues: EditedNotation[] = Object.entries(savedEdits._notationPositions ?? {}).map(([uid, edits]) => ({
    uid,
    edits,
  }));
  isAhead = !send("notation_cues_store", { project: project.currentProject, cues });
}

function askForEdits(): void {
  if (project.currentProject) send("notation_cues_request", { project: project.currentProject });
}

onConnect(() => {
  if (isAhead) shareEdits();
  else askForEdits();
});

window.addEventListener("velmora-project-loaded", () => {
  savedEdits._notationPositions = undefined;
  isAhead = false;
  askForEdits();
});

onMessage("notation_cues_response", ({ project, cues = [] }) => announce(SYNC_EVENT, { project, cues }));

window.addEventListener(SYNC_EVENT, (event) => {
  if (!(event instanceof CustomEvent) || event.detail.project !== project.currentProject) return;
  const before = savedEdits._notationPositions;
  const now = readList(event.detail.cues);
  savedEdits._notationPositions = now;
  for (const notation of drawnNotations()) {
    const { uid } = notation;
    if (JSON.stringify(before?.[uid]) !== JSON.stringify(now[uid])) settleNotes(notation.render());
  }
});

function readList(cues: readonly EditedNotation[]): Record<string, NotationSavedEntry> {
  const read = new Map<string, NotationSavedEntry>();
  for (const cue of cues) {
    try {
      read.set(cue.uid, readEdits(cue.edits));
    } catch (error) {
      console.warn("[notation] an edit from the room cannot be read:", cue, error);
    }
  }
  return Object.fromEntries(read);
}
