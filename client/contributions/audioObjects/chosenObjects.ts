import { selection } from "../selection.ts";
import { type AudioObject, audioObjects } from "./audioObjects.ts";

/** In the order in which they came to the score. */
export function chosenObjects(): AudioObject[] {
  return audioObjects.items().filter(({ id }) => selection.has(id));
}
