/*
 * Folds short lists of events through the role table, starting at "new", and checks that hidden
 * pages wait longest for their turn.
 */
import { expect, test } from "vitest";
import { type LeadEvent, nextRole, type Role, waitForTurn } from "./leaderRules.ts";

test.each<[what: string, events: LeadEvent[], roles: Role[]]>([
  ["alone in the room", ["turn"], ["leader"]],
  ["a latecomer", ["led", "led"], ["follower", "follower"]],
  ["the leader goes", ["led", "left", "turn"], ["follower", "orphan", "leader"]],
  ["another one was quicker", ["led", "left", "led"], ["follower", "orphan", "follower"]],
  ["a leader that hears of the one before", ["turn", "left"], ["leader", "leader"]],
  ["two leaders", ["turn", "led"], ["leader", "follower"]],
  ["a performer's hand", ["led", "hand", "hand"], ["follower", "leader", "leader"]],
])("%s", (_, events, roles) => {
  // A missing table entry yields undefined, so the role stays: "left" changes nothing for a
  // leader.
  let role: Role = "new";
  expect(events.map((event) => (role = nextRole(role, event) ?? role))).toEqual(roles);
});

test("a page that nobody looks at lets all others step forward first", () => {
  // Hidden, the shortest wait is 100 + 1000 = 1100 ms; visible, the longest is 500 ms.
  expect(waitForTurn("orphan", 0, true)).toBeGreaterThan(waitForTurn("orphan", 1, false));
});
