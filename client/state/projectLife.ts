import { makeScope, type Scope } from "../core/scope.ts";
import { drawingScope, replaceDrawingScope } from "./project.ts";

/** The moments of a project on this page, in their order. */
export type ProjectMoment =
  /**
   * This page goes on to another project, before it hears the first word on that one, or opens the same one from its beginning.
   * What a module remembers by names, such as a uid, ends here: the next piece may use the same ones for something else. A
   * drawing that comes anew goes on with the piece, and begins with "opening".
   */
  | "another"
  /** All that belonged to the last drawing has gone; of this project only the name is known. */
  | "opening"
  /** The score is on the page and its cues are known. A project of pages alone has no such moment. */
  | "drawn"
  /** The playhead stands in its place, and performers can begin. */
  | "playable";

type Join = (scope: Scope) => void | Promise<void>;

const joins = new Map<ProjectMoment, Join[]>();

let piece = makeScope();

/**
 * Lasts for as long as this page plays the same piece, also while its drawing comes anew. Whatever goes on by itself and
 * may then speak to the room begins in it: those who play the next piece would follow.
 */
export const pieceScope = (): Scope => piece;

/**
 * Joins the life of every project that this page opens. The scope ends with its drawing, or for "another" with the piece; the
 * load waits for a promise, and goes on without what fails.
 */
export function onProject(moment: ProjectMoment, join: Join): void {
  joins.set(moment, [...(joins.get(moment) ?? []), join]);
}

/** For the code that loads projects, or knows what this page plays. */
export async function reachMoment(moment: ProjectMoment): Promise<void> {
  if (moment === "another") {
    piece.dispose();
    piece = makeScope();
  }
  if (moment === "opening") replaceDrawingScope(makeScope());
  const scope = moment === "another" ? piece : drawingScope();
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
