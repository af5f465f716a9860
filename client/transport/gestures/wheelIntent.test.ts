import { expect, test } from "vitest";
import { wheelIntent } from "./wheelIntent.ts";

const STILL = { deltaX: 0, deltaY: 0, deltaMode: 0 };
const KEYS = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };
const PLACE = { isTaken: false, isEditing: false, isLocked: false, along: 1200, across: 700 };

test.each([
  ["a touchpad's pixels", { deltaY: 2.5 }, {}, { type: "seek", px: 2.5 }],
  ["its swipe to the side", { deltaX: -30, deltaY: 4 }, {}, { type: "seek", px: -30 }],
  ["a mouse that counts lines", { deltaY: 3, deltaMode: 1 }, {}, { type: "seek", px: 48 }],
  ["one that counts pages", { deltaY: -1, deltaMode: 2 }, {}, { type: "seek", px: -1200 }],
  ["pages of a window without size", { deltaY: 1, deltaMode: 2 }, { along: 0 }, { type: "seek", px: 800 }],
  ["no turn at all", {}, {}, { type: "none" }],
  ["Shift", { deltaY: 40, shiftKey: true }, {}, { type: "pan", px: -40 }],
  ["Alt", { deltaY: 40, altKey: true }, {}, { type: "none" }],
  ["Ctrl", { deltaY: -100, ctrlKey: true }, { isLocked: true }, { type: "zoom", factor: Math.E ** 0.25 }],
  ["Cmd and lines", { deltaY: 5, deltaMode: 1, metaKey: true }, {}, { type: "zoom", factor: Math.E ** -0.2 }],
  ["Ctrl while drawing", { deltaY: 40, ctrlKey: true }, { isEditing: true }, { type: "none" }],
  ["a locked transport", { deltaY: 40 }, { isLocked: true }, { type: "none" }],
  ["a list that scrolls", { deltaY: 40, ctrlKey: true }, { isTaken: true }, { type: "none" }],
])("%s", (_, turn, place, intent) => {
  expect(wheelIntent({ ...STILL, ...KEYS, ...turn }, { ...PLACE, ...place })).toEqual(intent);
});
