import { publishFields } from "../core/pageGlobals.ts";

/** A dot on the score that chooses a group of moving elements. */
export interface PathSelector {
  readonly uid: string;
  /** The group's name, and the id of its element. */
  readonly groupId: string;
}

export interface GroupSelection {
  /** By their uids. */
  readonly _o2pPathSelectors: Record<string, PathSelector>;
  /** The chosen groups, in the order in which they were chosen. */
  readonly _activeO2PGroups: Set<string>;
}

/** Which groups of moving elements the performer here has chosen. Extensions read it by these names. */
export const groupSelection: GroupSelection = {
  _o2pPathSelectors: {},
  _activeO2PGroups: new Set(),
};

publishFields(groupSelection, "_o2pPathSelectors", "_activeO2PGroups");
