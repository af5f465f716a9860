import { project } from "../../../state/project.ts";
import type { PointerPlace } from "../../../ui/drag.ts";
import { showNotice } from "../../../ui/noticeBar.ts";
import { registerCreator } from "../../creating.ts";
import { setEditMode } from "../../editMode.ts";
import { newScope } from "../../newScope.ts";
import { readScoreGrid } from "../../scorePoints.ts";
import { type AudioObject, audioObjectId, audioObjects } from "../audioObjects.ts";
import { onEditObjects } from "../editObjects.ts";
import { usualExtent } from "../objectShape.ts";
import { changedTogether } from "./changeTogether.ts";
import type { ObjectDraft, WrittenObject } from "./objectForm.ts";

/** In the window, in px: beside what is edited. */
const PLACE = { x: 200, y: 100 };

/** Takes what performers say in an editor into the score. The editors are loaded when the first is asked for. */

onEditObjects((objects, place) => {
  const [only, ...others] = objects;
  show(only && others.length === 0 ? edit(only) : editTogether(objects, place));
});

registerCreator("audio", (place) => {
  const at = readScoreGrid()?.worldAt(place);
  if (!at) return;
  const now = Date.now();
  const fields = {
    ...({ id: audioObjectId(), kind: "audioObject", createdAt: now, updatedAt: now } as const),
    anchor: { mode: "scroll" } as const,
    placement: { space: "score", ...at, extent: usualExtent() } as const,
  };
  const draft: ObjectDraft = {
    scope: newScope(),
    playbackClients: [],
    waveform: {},
    trigger: null,
  };
  show(open(fields.id, place, draft, (written) => ({ ...fields, ...written })));
});

/** A page that is cut off from its server cannot load what it has not needed before. */
function show(opening: Promise<void>): void {
  opening.catch((error) => {
    console.error("[audioObjects] An editor did not open:", error);
    showNotice("The editor could not be loaded. Try again once the server is in reach.");
  });
}

async function edit(object: AudioObject): Promise<void> {
  const { id, scope, playbackClients = [], waveform = {}, trigger } = object;
  const place = { clientX: PLACE.x, clientY: PLACE.y };
  await open(id, place, { scope, playbackClients, waveform, trigger }, (written) => {
    // Where somebody has moved it meanwhile, there it stays. Where somebody has deleted it, it comes back.
    return { ...(audioObjects.get(id) ?? object), ...written };
  });
}

async function open(
  id: string,
  { clientX: x, clientY: y }: PointerPlace,
  draft: ObjectDraft,
  complete: (written: WrittenObject) => AudioObject,
): Promise<void> {
  const put = audioObjects.writer();
  const { openObjectEditor } = await import("./openObjectEditor.ts");
  openObjectEditor({
    id,
    place: { x, y },
    draft,
    save: (written) => put(id, complete(written)),
    remove: () => put(id, null),
    close(isByEscape) {
      if (!isByEscape) setEditMode(false);
    },
  });
}

async function editTogether(
  items: readonly AudioObject[],
  { clientX: x, clientY: y }: PointerPlace,
): Promise<void> {
  const home = project.currentProject;
  const put = audioObjects.writer();
  const { openBulkEditor } = await import("./bulkEditor.ts");
  openBulkEditor({
    place: { x, y },
    items,
    save(changes) {
      audioObjects.batch(() => {
        for (const item of items) {
          // Where somebody has changed it meanwhile, the rest stays so. Of a project that was left, this is all that is known.
          const object = home === project.currentProject ? audioObjects.get(item.id) : item;
          if (object) put(item.id, { ...object, ...changedTogether(object, changes) });
        }
      });
    },
  });
}
