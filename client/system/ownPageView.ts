import { fireCue } from "../cues/fireCue.ts";

/** Names that a page cue reads as one argument; anything else from an address could smuggle in a cue. */
const PLAIN_NAME = /^[A-Za-z0-9_.-]+$/;

/** Turns this screen alone to a page of the open project: the room plays on and is not told. */
export function showOwnPage(name: string): void {
  if (PLAIN_NAME.test(name)) fireCue(`page(${name})`, { force: true, isOwnView: true });
  else console.warn("[Navigate] This is no name of a page:", name);
}
