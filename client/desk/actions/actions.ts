import { keyTable } from "../../ui/keyTable.ts";
import type { Action } from "./action.ts";
import { SESSION } from "./session.ts";
import { TOOLS } from "./tools.ts";
import { TRANSPORT } from "./transport.ts";
import { VIEW } from "./view.ts";

/** All that performers can have the page do. The list of shortcuts and the main menu show it in this order. */
export const ACTIONS = {
  Transport: Object.values<Action>(TRANSPORT),
  Tools: Object.values<Action>(TOOLS),
  Session: Object.values<Action>(SESSION),
  View: Object.values<Action>(VIEW),
} as const;

export type ActionGroup = keyof typeof ACTIONS;

export const ALL_ACTIONS: readonly Action[] = Object.values(ACTIONS).flat();

/** The keys of the page, unless a tool in the performer's hand has another use for them. */
export const PAGE_KEYS = keyTable(ALL_ACTIONS);
