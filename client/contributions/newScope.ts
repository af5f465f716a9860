import type { ListItem } from "./lists/listItem.ts";

let scope: ListItem["scope"] = "local";

/** Who sees what is written next, until its performer says otherwise. */
export const newScope = (): ListItem["scope"] => scope;

export function setShareDefault(isShared: boolean): void {
  scope = isShared ? "shared" : "local";
}
