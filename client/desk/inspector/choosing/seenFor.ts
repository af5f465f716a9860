import { notationOf } from "../../../cues/notation/hosts.ts";

/** What an author sees of an element. Music is drawn beside the one that carries its cue, which may be a mere corner of it. */
export const seenFor = (element: Element): Element => notationOf(element)?.group ?? element;
