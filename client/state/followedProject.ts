import { makeListeners } from "../core/listeners.ts";
import { onMessage, registerOwnProject, spokenProject } from "../core/room.ts";
import { makeScope, type Scope } from "../core/scope.ts";
import { project } from "./project.ts";
import { onProject } from "./projectLife.ts";
import { viewOf } from "./view.ts";

/**
 * With whom this page plays. The room has a transport for each project; a window without one, like the conductor's, goes
 * with the project that most have open.
 */
const turns = makeListeners("[room] Something of the last project is still here:");

/** Called when this page goes on to another project, before it hears the first word on that one. */
export const onOtherProject = turns.add;

let piece = makeScope();

/**
 * Lasts for as long as this page plays the same project, also while its drawing comes anew. Whatever goes on by itself and
 * may then speak to the room begins in it: those who play the next piece would follow.
 */
export const pieceScope = (): Scope => piece;

let followed: string | null = null;

function look(): void {
  const before = followed;
  followed = project.currentProject ?? spokenProject() ?? before;
  if (before === null || followed === before) return;
  piece.dispose();
  piece = makeScope();
  turns.tell();
}

/** A window of pads has those of the project that its address names, and moves them on the pages that have it open. */
const address = globalThis.location?.search ?? "";
const beside = viewOf(address) === "controlxy" ? new URLSearchParams(address).get("project") : null;

registerOwnProject(() => {
  if (beside) return { name: beside, isBeside: true };
  return project.currentProject ? { name: project.currentProject } : null;
});
onMessage("sync", look);
onProject("opening", look);
