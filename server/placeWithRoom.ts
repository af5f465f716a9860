import { stat } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import type { Page, Placing } from "../common/drawing/movedAlike.ts";
import { readPreferences } from "../common/preferences/preferences.ts";
import type { Contributions } from "./projects/lists/contributions.ts";
import type { ProjectPaths } from "./projects/projectPaths.ts";
import type { Added } from "./projects/score/scores.ts";
import type { Room } from "./room/room.ts";
import { readObjectFile } from "./routes/requests/objectFile.ts";

const LOOK_MS = 50;
/** After that, whoever still shows the drawing from before sleeps. */
const LONGEST_TAKING_UP = 10_000;

/** From one save of a score to the next. */
interface Step {
  readonly placings: readonly (Placing | null)[];
  readonly isDown: boolean;
  /** In ms since the epoch, to the second, as pages know it. */
  readonly saved: number;
  readonly seenAt: number;
}

/**
 * What was added to a score goes along with its music as the room begins to count by each save of it: until then, pages write
 * by the one before.
 */
export function placeWithRoom(
  { resolveProjectFile }: Pick<ProjectPaths, "resolveProjectFile">,
  { drawingOf, placedOn, place }: Pick<Room, "drawingOf"> & Pick<Contributions, "placedOn" | "place">,
): Added & { callOff(project: string): void } {
  /** Saves may come faster than the screens can show them. */
  const coming = new Map<string, Step[]>();
  const begun = performance.now();

  async function stepTo(project: string, placings: Step["placings"], { width, height }: Page): Promise<Step> {
    const { mtimeMs } = await stat(await resolveProjectFile(project, "score.svg"));
    const file = await resolveProjectFile(project, "preferences.json");
    const { scrollDirection } = readPreferences((await readObjectFile(file).catch(() => undefined)) ?? {});
    return {
      placings,
      isDown: scrollDirection === "auto" ? height > width : ["ttb", "btu"].includes(scrollDirection),
      saved: Math.floor(mtimeMs / 1000) * 1000,
      seenAt: performance.now(),
    };
  }

  function isCounted(project: string, { placings, saved, seenAt }: Step): boolean {
    const now = performance.now();
    if (!placings.some((each) => each?.move) || now - seenAt > LONGEST_TAKING_UP) return true;
    const drawing = drawingOf(project);
    // Pages that were there before the server come back with what has been written on them meanwhile.
    if (!drawing) return now - begun > LONGEST_TAKING_UP;
    return drawing.file !== "score.svg" || (drawing.saved ?? saved) >= saved;
  }

  /** More steps may come in the meantime. */
  async function goWithRoom(project: string, steps: readonly Step[]): Promise<void> {
    try {
      for (const step of steps) {
        while (!isCounted(project, step)) await wait(LOOK_MS, null, { ref: false });
        if (coming.get(project) !== steps) return;
        await place(project, step.placings, step.isDown);
      }
    } catch (error) {
      console.warn(`[projects] What was added to ${project} stays behind:`, error);
    }
    if (coming.get(project) === steps) coming.delete(project);
  }

  return {
    async placedOn(project) {
      const steps = coming.get(project) ?? [];
      const placed = await placedOn(project);
      return placed.map(
        (known, list) => steps.findLast(({ placings }) => placings[list])?.placings[list]?.placedOn ?? known,
      );
    },
    async place(project, placings) {
      const page = placings.find((each) => each)?.placedOn.page;
      if (!page) return;
      const step = await stepTo(project, placings, page);
      const before = coming.get(project);
      if (before) before.push(step);
      else if (isCounted(project, step)) await place(project, placings, step.isDown);
      else {
        const steps = [step];
        coming.set(project, steps);
        void goWithRoom(project, steps);
      }
    },
    /** What was added has come from elsewhere, with its places on another drawing. */
    callOff: (project) => void coming.delete(project),
  };
}
