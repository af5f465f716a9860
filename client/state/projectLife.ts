import { makeScope, type Scope } from "../core/scope.ts";
import { drawingScope, replaceDrawingScope } from "./project.ts";

/** The moments of a project on this page, in their order. */
export type ProjectMoment =
  /** All that belonged to the last one has gone; of this one only the name is known. */
  | "opening"
  /** The score is on the page and its cues are known. A project of pages alone has no such moment. */
  | "drawn"
  /** The playhead stands in its place, and performers can begin. */
  | "playable";

type Join = (scope: Scope) => void | Promise<void>;

const joins = new Map<ProjectMoment, Join[]>();

/**
 * Joins the life of every project that this page opens. The scope ends with the project; the load waits for a
 * promise, and goes on without whoever fails.
 */
export function onProject(moment: ProjectMoment, join: Join): void {
  joins.set(moment, [...(joins.get(moment) ?? []), join]);
}

/** For whoever loads projects. */
export async function reachMoment(moment: ProjectMoment): Promise<void> {
  if (moment === "opening") replaceDrawingScope(makeScope());
  const scope = drawingScope();
  if (!scope) return;
  const attend = async (join: Join) => {
    try {
      await join(scope);
    } catch (error) {
      console.error(`[project] Something is missing when "${moment}":`, error);
    }
  };
  await Promise.all((joins.get(moment) ?? []).map(attend));
}
