import { beginAnew, onMessage, registerOwnProject, spokenProject } from "../core/room.ts";
import { project } from "./project.ts";
import { onProject, reachMoment } from "./projectLife.ts";
import { viewOf } from "./view.ts";

/** Exported here, so that modules which hear the room find this page turned to the piece of which it speaks. */
export { onProject, pieceScope } from "./projectLife.ts";

/**
 * The project with whose players this page plays. The room has a transport for each; a window without a project, like the
 * conductor's, goes with the one that most have open.
 */
let followed: string | null = null;

/** For code that opens a project from its beginning: the piece that is open here is over, even if it is the same. */
export function leavePiece(): void {
  if (followed !== null) followed = "";
}

function look(): void {
  const before = followed;
  followed = project.currentProject ?? spokenProject() ?? before;
  if (before !== null && followed !== before) void reachMoment("another");
}

/** A window of pads shows those of the project in its address, and moves them on the pages that have it open. */
const address = globalThis.location?.search ?? "";
const beside = viewOf(address) === "controlxy" ? new URLSearchParams(address).get("project") : null;

registerOwnProject(() => {
  if (beside) return { name: beside, isBeside: true };
  const { currentProject: name, _projectLoaded: isLoaded } = project;
  return name ? { name, isLoaded } : null;
});
onMessage("sync", look);
onProject("opening", () => {
  beginAnew();
  look();
});
