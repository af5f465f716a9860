import { moveStaff } from "../../../../common/drawing/moveItem.ts";
import { type MusicShift, shiftBetween } from "../../../../common/drawing/musicShift.ts";
import { onConnect, onMessage, send } from "../../../core/room.ts";
import { followMusic } from "../../../state/followMusic.ts";
import { drawnSave } from "../../../state/geometry.ts";
import { project } from "../../../state/project.ts";
import { onProject } from "../../../state/projectLife.ts";
import { showWritten } from "../create/showWritten.ts";
import { drawnNotations } from "../hosts.ts";
import { settleNotes } from "../playheadPass.ts";
import { followPitches, type NotationSavedEntry, readEdits, savedEdits, withPitches } from "../savedEdits.ts";
import { mergeEdits } from "./mergeEdits.ts";
import { isSame } from "./ownChanges.ts";

/** The room keeps each project's edited notations, so that an edit shows on every screen and is there the next day. */
interface EditedNotation {
  readonly uid: string;
  readonly edits: NotationSavedEntry;
}

type Edits = Readonly<Record<string, NotationSavedEntry>>;

/** The list as the room last told it. What this page has otherwise is its own, and the room may not know it yet. */
let heard: Edits = {};
let revision: number | undefined;
let opened: string | undefined;

const music = followMusic(drawnSave, (shift) => {
  heard = movedBy(shift, heard);
  savedEdits._notationPositions = movedBy(shift, savedEdits._notationPositions ?? {});
  for (const [uid, { written }] of Object.entries(savedEdits._notationPositions))
    if (written) showWritten(uid);
});

const movedBy = (shift: MusicShift, all: Edits): Record<string, NotationSavedEntry> =>
  Object.fromEntries(Object.entries(all).map(([uid, edits]) => [uid, moveStaff(edits, shift)]));

export function shareEdits(): void {
  if (!project.currentProject) return;
  // Of others' edits none is lost to a page that has yet to hear of them.
  if (revision === undefined) {
    askForEdits();
    return;
  }
  const cues: EditedNotation[] = Object.entries(savedEdits._notationPositions ?? {}).map(([uid, edits]) => ({
    uid,
    edits,
  }));
  // The answer shows whether it has come through, or another performer's edit was there first.
  send("notation_cues_store", { project: project.currentProject, cues, revision, music: music.now() });
}

function askForEdits(): void {
  if (project.currentProject) send("notation_cues_request", { project: project.currentProject });
}

onConnect(() => {
  revision = undefined;
  askForEdits();
});

onProject("opening", () => {
  revision = undefined;
  // Opened anew for a save, it keeps them, also without the room.
  if (opened !== project.currentProject) {
    savedEdits._notationPositions = undefined;
    heard = {};
    music.forget();
  }
  opened = project.currentProject;
  askForEdits();
});

onMessage("notation_cues_response", (told) => {
  if (told.project !== project.currentProject) return;
  if (told.music) music.hear(told.music);
  const before = savedEdits._notationPositions ?? {};
  const shift = told.music && shiftBetween(told.music, music.now() ?? told.music);
  const room = shift ? movedBy(shift, readList(told.cues ?? [])) : readList(told.cues ?? []);
  const now = withNotesNamed(withOwnChanges(before, room));
  heard = room;
  // A server that does not keep this project, such as a folder of this machine, answers with the list that it was sent.
  const isNews = revision !== told.revision;
  revision = told.revision;
  savedEdits._notationPositions = now;
  const changed = Object.keys({ ...before, ...now }).filter((uid) => !isSame(before[uid], now[uid]));
  const isWritten = (uid: string) => Boolean(before[uid]?.written ?? now[uid]?.written);
  for (const uid of changed) if (isWritten(uid)) showWritten(uid);
  for (const notation of drawnNotations()) {
    const { uid } = notation;
    if (changed.includes(uid) && !isWritten(uid)) settleNotes(notation.render());
  }
  if (isNews && !isSame(now, room)) shareEdits();
});

function withOwnChanges(mine: Edits, room: Edits): Record<string, NotationSavedEntry> {
  const merged: Record<string, NotationSavedEntry> = {};
  for (const uid of Object.keys({ ...room, ...mine })) {
    const [known, own, theirs] = [heard[uid], mine[uid], room[uid]];
    const numbered = (edits?: NotationSavedEntry) => edits && followPitches(edits, own?.pitches ?? []);
    const edits = isSame(known, own)
      ? mergeEdits(known, own, theirs)
      : mergeEdits(numbered(known), own, numbered(theirs));
    if (edits) merged[uid] = edits;
  }
  return merged;
}

/** Older files don't say which notes the numbers of their edits speak of: those are on the score now, and are named here. */
function withNotesNamed(all: Edits): Record<string, NotationSavedEntry> {
  const named = { ...all };
  for (const { uid, pitches } of drawnNotations()) {
    const edits = all[uid];
    if (edits && !edits.pitches && !edits.written) named[uid] = withPitches(edits, pitches);
  }
  return named;
}

onProject("playable", () => {
  const before = savedEdits._notationPositions;
  if (!before) return;
  savedEdits._notationPositions = withNotesNamed(before);
  if (!isSame(before, savedEdits._notationPositions)) shareEdits();
});

function readList(cues: readonly unknown[]): Edits {
  const read = new Map<string, NotationSavedEntry>();
  // What is none fails below.
  for (const cue of cues as readonly EditedNotation[]) {
    try {
      read.set(cue.uid, readEdits(cue.edits));
    } catch (error) {
      console.warn("[notation] an edit from the room cannot be read:", cue, error);
    }
  }
  return Object.fromEntries(read);
}
