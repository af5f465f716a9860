import { fireCue } from "../../engine/fireCue.ts";
import { project } from "../../state/project.ts";
import { readPageName } from "./startPage.ts";

/** Turns this screen alone to a page of the open project: the room plays on and is not told. */
export function showOwnPage(name: string): void {
  const value = readPageName(name, project.projectPages);
  if (!value) {
    console.warn("[Navigate] There is no such page:", name);
    return;
  }
  // Never as cue text: a name from an address could smuggle in another cue.
  fireCue(
    { type: "cuePage", pattern: { type: "Literal", value }, onCompletion: null },
    { force: true, isOwnView: true },
  );
}
