import { stat } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "../common/drawing/movedAlike.ts";
import { readPreferences } from "../common/preferences/preferences.ts";
import type { Contributions } from "./projects/lists/contributions.ts";
import type { ProjectPaths } from "./projects/projectPaths.ts";
import type { Added } from "./projects/score/scores.ts";
import type { Room } from "./room/room.ts";
import { readObjectFile } from "./routes/requests/objectFile.ts";

const LOOK_MS = 50;
/** After that, whoever still shows the drawing from before sleeps. */
const LONGEST_TAKING_UP = 10_000;

/**
 * What was added to a score goes along with its music as soon as the room counts by the new drawing: until then, pages write
 * by the one before.
 */
export function placeWithRoom(
  { resolveProjectFile }: Pick<ProjectPaths, "resolveProjectFile">,
  { drawingOf, placedOn, place }: Pick<Room, "drawingOf"> & Pick<Contributions, "placedOn" | "place">,
): Added {
  /** The last save of each project: the next one knows the whole way. */
  const last = new Map<string, object>();
  const begun = performance.now();

  async function isDown(project: string, { width, height }: Page): Promise<boolean> {
    const file = await resolveProjectFile(project, "preferences.json");
    const { scrollDirection } = readPreferences((await readObjectFile(file).catch(() => undefined)) ?? {});
    return scrollDirection === "auto" ? height > width : ["ttb", "btu"].includes(scrollDirection);
  }

  async function isCounted(project: string): Promise<boolean> {
    const drawing = drawingOf(project);
    // Pages that were there before the server come back with what has been written on them meanwhile.
    if (!drawing && performance.now() - begun < LONGEST_TAKING_UP) return false;
    if (drawing?.file !== "score.svg") return true;
    const { mtimeMs } = await stat(await resolveProjectFile(project, "score.svg"));
    // Pages know it to the second.
    return drawing.saved === Math.floor(mtimeMs / 1000) * 1000;
  }

  return {
    placedOn(project) {
      last.delete(project);
      return placedOn(project);
    },
    async place(project, placings) {
      const page = placings.find((each) => each)?.placedOn.page;
      if (!page) return;
      const goesDown = await isDown(project, page);
      const go = () => place(project, placings, goesDown);
      if (!placings.some((each) => each?.move) || (await isCounted(project))) return go();
      last.set(project, placings);
      const end = performance.now() + LONGEST_TAKING_UP;
      const goWithRoom = async () => {
        while (performance.now() < end && !(await isCounted(project))) {
          await wait(LOOK_MS, null, { ref: false });
          if (last.get(project) !== placings) return;
        }
        last.delete(project);
        await go();
      };
      goWithRoom().catch((error) =>
        console.warn(`[projects] What was added to ${project} stays behind:`, error),
      );
    },
  };
}
