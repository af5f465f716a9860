/*
 * Checks who speaks to outside software and when a volunteer may take the lead, on members made by
 * hand. The order in each list stands for the order of connection.
 */
import { expect, test } from "vitest";
import type { Member } from "./company.ts";
import { chooseOscSource, mayLead } from "./leadership.ts";

const line = { isHost: false, send() {}, isBehind: () => false, flush() {} };
const member = (name: string, project: string | null, oscOutput = true): Member => ({
  line,
  name,
  color: "",
  project,
  score: null,
  oscOutput,
});
const console_ = member("console", null);
const muted = member("muted", "Tide", false);
const ada = member("ada", "Tide");
const ben = member("ben", "Tide");

test.each<[string, Member[], Member | null, Member | null]>([
  ["the leader", [ada, ben], ben, ben],
  ["the longest connected with a score, while nobody leads", [console_, muted, ada, ben], null, ada],
  ["another one when the leader is muted", [muted, console_, ben], muted, ben],
  ["a page without a score when there is no other", [muted, console_], null, console_],
  ["nobody when all are muted", [muted], muted, null],
])("outside software hears %s", (_, members, leader, source) => {
  // `toBe` compares identity: the very member from the list must come back, not one like it.
  expect(chooseOscSource(members, leader)).toBe(source);
});

test("of two volunteers at once the first leads; later ones take over", () => {
  const leader = { member: ada, since: 1000 };
  // 1499 - 1000 = 499 is below the 500 ms of the contest, 1500 - 1000 reaches it; ada already
  // leads and is let through at once.
  expect([mayLead(ben, leader, 1499), mayLead(ada, leader, 1499), mayLead(ben, leader, 1500)]).toEqual([
    false,
    true,
    true,
  ]);
});
