import { expect, test } from "vitest";
import type { Member } from "./company.ts";
import { chooseSpeaker, mayLead } from "./leadership.ts";

const line = { isHost: false, device: "", send() {}, isBehind: () => false, flush() {} };
const member = (name: string, project: string | null, oscOutput = true): Member => ({
  line,
  name,
  color: "",
  project,
  beside: null,
  isAtStartScreen: false,
  score: null,
  oscOutput,
  attention: null,
});
const console_ = member("console", null);
const muted = member("muted", "Tide", false);
const ada = member("ada", "Tide");
const ben = member("ben", "Tide");

const asleep = { ...member("asleep", "Tide"), attention: { answered: 5000, since: 0 } };
const woken = { ...member("woken", "Tide"), attention: { answered: 9900, since: 9000 } };

test.each<[string, Member[], Member | null, Member | null]>([
  ["the leader", [ada, ben], ben, ben],
  ["one that plays when the leader has no score", [console_, ada], console_, ada],
  ["one that is awake when the leader sleeps", [asleep, ben], asleep, ben],
  ["one that has just woken rather than a window without a score", [console_, woken], null, woken],
  ["one that answers rather than one that has yet to begin", [ada, woken], ada, woken],
  ["a page that sleeps rather than such a window", [asleep, console_], asleep, asleep],
  ["the first that came with the score, while nobody leads", [console_, ada, ben], null, ada],
  ["another one when the leader is muted", [console_, ben], muted, ben],
  ["a page without a score when there is no other", [console_], muted, console_],
  ["nobody when all are muted", [], muted, null],
])("outside software hears %s", (_, able, leader, speaker) => {
  expect(chooseSpeaker(able, leader, 10_000)).toBe(speaker);
});

test("of two volunteers at once the first leads; later ones take over", () => {
  const leader = { member: ada, since: 1000 };
  expect([mayLead(ben, leader, 1499), mayLead(ada, leader, 1499), mayLead(ben, leader, 1500)]).toEqual([
    false,
    true,
    true,
  ]);
});
