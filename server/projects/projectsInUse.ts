import type { ProjectPaths } from "./projectPaths.ts";
import { makeTurns, type Turns } from "./takingTurns.ts";

export interface ProjectsInUse {
  /** Work on one project runs one piece at a time. */
  readonly turns: Turns;
  /**
   * Runs `work` on stores of a project once they are loaded, in the order of the calls. Answers undefined,
   * without any work, for a project that the server does not hold.
   */
  use<Result>(
    project: string,
    stores: readonly { load(project: string): Promise<void> }[],
    work: () => Result | Promise<Result>,
  ): Promise<Result | undefined>;
  /** Those that were not used for the longest first. */
  all(): readonly string[];
  /** Ends the work on all projects, and lets new work wait until `change` has moved them. */
  move(change: () => Promise<void>): Promise<void>;
}

export function followProjects({ findProject }: Pick<ProjectPaths, "findProject">): ProjectsInUse {
  const turns = makeTurns();
  const moves = makeTurns();
  let moving: Promise<void> | null = null;
  /** Once found, a project stays in use when its disk is unplugged: what is added then waits in memory. */
  const found = new Set<string>();

  return {
    turns,
    all: () => [...found],

    async use(project, stores, work) {
      while (moving) await moving;
      return turns.take(project, async () => {
        if (!found.has(project) && !(await findProject(project))) return undefined;
        // The last used stands last.
        found.delete(project);
        found.add(project);
        for (const store of stores) await store.load(project);
        return work();
      });
    },

    move: (change) =>
      moves.take("", async () => {
        let end = () => {};
        moving = new Promise((resolve) => {
          end = resolve;
        });
        try {
          await turns.ended();
          await change();
          found.clear();
        } finally {
          moving = null;
          end();
        }
      }),
  };
}
