/*
 * Starts from an animation that may rest and changes one circumstance per row, so that a row shows
 * what that circumstance alone does to isLeftAlone.
 */
import { expect, test } from "vitest";
import { type AnimationUsers, isLeftAlone, type ObservedAnimation } from "./offscreenRules.ts";

const animation: ObservedAnimation = {
  el: null,
  kind: "scale",
  uid: "a",
  trig: "auto",
  started: false,
  keepAlive: false,
  forceVisible: false,
  registeredAt: 0,
  cfg: { _anim: {} },
};
/**
 * With registeredAt 0, a `now` of 1000 is just past settling, as the rule asks for less than 1000
 * ms; 999 still counts as having just begun.
 */
const users: AnimationUsers = {
  now: 1000,
  isNeeded: () => false,
  isFollowed: () => false,
  leadsOthers: false,
};
/**
 * The spread below replaces `cfg` whole, so rows with their own need this run put back. Otherwise
 * they would be left alone merely for having none.
 */
const _anim = {};

test.each<[string, boolean, Partial<ObservedAnimation>, Partial<AnimationUsers>]>([
  ["an ordinary animation may rest", false, {}, {}],
  ["one without a run has nothing to pause", true, { cfg: {} }, {}],
  ["one that has just begun", true, {}, { now: 999 }],
  ["one that waits for the playhead", true, { trig: "playhead" }, {}],
  ["one that the playhead has started", false, { trig: "playhead", started: true }, {}],
  ["one that sounds", true, { keepAlive: true }, {}],
  ["one on a page", true, { forceVisible: true }, {}],
  ["one under a hand", true, { cfg: { _anim, _touchModeActive: true } }, {}],
  ["one that a performer has paused", true, { cfg: { _anim, _armState: "paused" } }, {}],
  ["one that fires cues", true, {}, { isNeeded: (uid) => uid === "a" }],
  ["one that drives another", true, {}, { isFollowed: (uid) => uid === "a" }],
  ["one that the room follows", true, {}, { leadsOthers: true }],
  ["one that the room leaves out", false, { cfg: { _anim, sync: 0 } }, { leadsOthers: true }],
])("%s", (_, leftAlone, fields, wishes) => {
  expect(isLeftAlone({ ...animation, ...fields }, { ...users, ...wishes })).toBe(leftAlone);
});
