import { fireCue } from "../../engine/fireCue.ts";
import { isPageName } from "./startPage.ts";

/** Turns this screen alone to a page of the open project: the room plays on and is not told. */
export function showOwnPage(name: string): void {
  if (isPageName(name)) fireCue(`page(${name})`, { force: true, isOwnView: true });
  else console.warn("[Navigate] This is no name of a page:", name);
}
