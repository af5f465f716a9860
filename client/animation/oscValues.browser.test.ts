/*
 * Runs two rotations in a real page and reads the overlays beside them. Only the one with osc on
 * may say anything, and its text has to follow the preferences, the OSC switch and the end of the
 * run.
 */
import { expect, test } from "vitest";
import "../cues/rotate/rotate.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { project } from "../state/project.ts";
import { pass, testInOwnTime } from "./animationForTests.ts";
import "./oscValues.ts";
import { velmoraAnimRegistry } from "./registry.ts";

testInOwnTime();

const said = () =>
  [...document.querySelectorAll(".velmora-overlay:not(.hidden)")].map(({ textContent }) => textContent);

test("an element tells where its values go while they do, and as much as is wished", async () => {
  await openScore(`<rect data-velmora="rotate(uid:a, dur:4, osc:1, oscaddr:wheel)" width="40" height="20"/>
    <rect data-velmora="rotate(uid:b, dur:4)" x="100" width="40" height="20"/>`);
  await pass(1);
  expect(said()).toEqual(["/velmora/wheel"]);
  // After 1 s and another 0.1 s of a 4 s turn, the angle is 1.1 / 4 × 360 = 99.0.
  for (const [overlayMode, texts] of [
    ["vals", ["/velmora/wheel — deg:99.0"]],
    ["off", []],
  ] as const) {
    project.velmoraPrefs = { overlayMode };
    await pass(0.1);
    expect(said()).toEqual(texts);
  }
  project.velmoraPrefs = {};
  const { cfg } = velmoraAnimRegistry["a"]!;
  cfg._oscEnabled = false;
  await pass(0.1);
  expect(said()).toEqual([]);
  cfg._oscEnabled = true;
  await pass(0.1);
  expect(said()).toEqual(["/velmora/wheel"]);
  cfg._reset();
  // No frame passes in between: the reset itself has to remove the overlay.
  expect(said()).toEqual([]);
});
