import { makeListeners } from "../../core/listeners.ts";
import { type ItemIndex, type ItemLists, indexItems } from "./indexItems.ts";
import type { Unsent } from "./serverItems.ts";

/** What is kept of the open project's pads and faders. */
export interface OpenItems extends ItemLists {
  /** Empty until a project has been opened. */
  readonly project: string;
  /** Whose the user's items are. */
  readonly performer: string;
  readonly unsent: Unsent;
}

let open: OpenItems = {
  project: "",
  performer: "",
  untouched: [],
  items: [],
  userItems: [],
  unsent: new Map(),
};
let index: ItemIndex = new Map();
let isToldSoon = false;

const changes = makeListeners("[controlShared] A change was not followed:");

/** Called once for all that has changed in one go. */
export const onItems = changes.add;

export const openItems = (): OpenItems => open;
export const itemIndex = (): ItemIndex => index;

export function changeOpenItems(change: Partial<OpenItems>): void {
  open = { ...open, ...change };
  index = indexItems(open);
  if (isToldSoon) return;
  isToldSoon = true;
  queueMicrotask(() => {
    isToldSoon = false;
    changes.tell();
  });
}
