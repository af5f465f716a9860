import { publish, publishFields, publishState } from "../../core/pageGlobals.ts";
import { announce } from "../../core/windowEvents.ts";
import { onProject } from "../../state/projectLife.ts";
import { velmoraAnimRegistry } from "../registry.ts";

/**
 * A score may hold several groups of things to play, each around a path. A performer chooses some, on this page alone,
 * and has no labels of the others in the way.
 */
const active = new Set<string>();
export const activeGroups: ReadonlySet<string> = active;

/** Paths that can be chosen. The labels of all others are always there. */
const offered = new Set<string>();

/** Scripts of a score may set these. */
const wishes = { _showAllOverlays: false, _scoreUsesPolygonSelectors: false };

/** Before the uid of an animation that turns a whole group; the rest is the name of the group's path. */
const PREFIX = "rot_";

export function groupOf(uid: string): string | null {
  return uid.startsWith(PREFIX) ? uid.slice(PREFIX.length) : null;
}

/** Lets performers choose a group; the answer takes that back. */
export function offerGroup(group: string): () => void {
  offered.add(group);
  return () => void offered.delete(group);
}

export const isGroupActive = (group: string): boolean => active.has(group);

/** Whether the choice of groups leaves the label of an animation in sight. */
export function isInActiveGroup(uid: string): boolean {
  if (wishes._showAllOverlays) return true;
  if (offered.size === 0) return !wishes._scoreUsesPolygonSelectors;
  const choices = groupsOf(uid).filter((group) => offered.has(group));
  return choices.length === 0 || choices.some(isGroupActive);
}

function groupsOf(uid: string): string[] {
  const own = groupOf(uid);
  if (own !== null) return [own];
  const cfg = velmoraAnimRegistry[uid]?.cfg;
  const group = cfg?.astArgs.find(({ type }) => type === "group")?.value;
  return [group, cfg?.path].filter((name) => typeof name === "string");
}

export function toggleGroupActive(groupId: string): void {
  const wasDeactivation = active.delete(groupId);
  if (!wasDeactivation) active.add(groupId);
  console.log(`[groupSelector] ${wasDeactivation ? "Deactivated" : "Activated"} group`, groupId);
  const change = { groupId, wasDeactivation, wasActivation: !wasDeactivation };
  announce("velmora:group-selected", { selected: [...active], selectedSet: active, ...change });
}

onProject("opening", () => {
  Object.assign(wishes, { _showAllOverlays: false, _scoreUsesPolygonSelectors: false });
});
publish({ _activeO2PGroups: active });
publishState({ _activeO2PGroup: { get: () => [...active].at(-1) ?? null } });
publishFields(wishes, "_showAllOverlays", "_scoreUsesPolygonSelectors");
