import type { Page, Placing } from "../common/drawing/movedAlike.ts";
import { readPreferences } from "../common/preferences/preferences.ts";
import type { Contributions } from "./projects/lists/contributions.ts";
import type { ProjectPaths } from "./projects/projectPaths.ts";
import type { Room } from "./room/room.ts";
import { readObjectFile } from "./routes/requests/objectFile.ts";

const LOOK_MS = 50;
/** After that, whoever still shows the drawing from before sleeps. */
const LONGEST_TAKING_UP = 10_000;
/** Of the drawing's length: browsers round the numbers of a page. */
const SAME = 1e-4;

/**
 * What was added to a score goes along with its music as soon as the room counts by the new drawing: until then, pages write
 * by the one before.
 */
export function placeWithRoom(
  paths: ProjectPaths,
  { drawingOf, place }: Pick<Room, "drawingOf"> & Pick<Contributions, "place">,
) {
  const waiting = new Map<string, NodeJS.Timeout>();
  const begun = performance.now();

  async function isDown(project: string, { width, height }: Page): Promise<boolean> {
    const file = await paths.resolveProjectFile(project, "preferences.json");
    const { scrollDirection } = readPreferences((await readObjectFile(file).catch(() => undefined)) ?? {});
    return scrollDirection === "auto" ? height > width : ["ttb", "btu"].includes(scrollDirection);
  }

  function isCounted(project: string, [start, length]: readonly [number, number]): boolean {
    const drawing = drawingOf(project);
    // Pages that were there before the server come back with what has been written on them meanwhile.
    if (!drawing && performance.now() - begun < LONGEST_TAKING_UP) return false;
    if (drawing?.file !== "score.svg") return true;
    return Math.max(Math.abs(drawing.start - start), Math.abs(drawing.length - length)) <= SAME * length;
  }

  return async (project: string, placings: readonly (Placing | null)[]): Promise<void> => {
    // The next save knows the whole way.
    clearInterval(waiting.get(project));
    const page = placings.find((each) => each)?.placedOn.page;
    if (!page) return;
    const goesDown = await isDown(project, page);
    const span = goesDown ? ([page.y, page.height] as const) : ([page.x, page.width] as const);
    const go = () => place(project, placings, goesDown);
    if (isCounted(project, span) || !placings.some((each) => each?.move)) return go();
    const end = performance.now() + LONGEST_TAKING_UP;
    const look = setInterval(() => {
      if (!isCounted(project, span) && performance.now() < end) return;
      clearInterval(look);
      go().catch((error) => console.warn(`[projects] What was added to ${project} stays behind:`, error));
    }, LOOK_MS);
    waiting.set(project, look.unref());
  };
}
