import { makeListeners } from "../../core/listeners.ts";
import type { PointerPlace } from "../../ui/drag.ts";
import type { AudioObject } from "./audioObjects.ts";

const openings = makeListeners<[objects: readonly AudioObject[], place: PointerPlace]>(
  "[audioObjects] An editor did not open:",
);

/** Called when a performer wants to edit an object, or all that are chosen at once. */
export const onEditObjects = openings.add;

export const editObjects = openings.tell;
