/*
 * Checks that the notice counts only passed cues that would be missed, and appears once per opened
 * project.
 */
import { expect, test } from "vitest";
import { jump, openScore } from "../engine/scoreForTests.ts";
import { reachMoment } from "../state/projectLife.ts";
import { tellOfSilentStart } from "./silentStart.ts";

const cue = (x: number, text: string) => `<rect data-velmora="${text}" x="${x}" width="20" height="5"/>`;

test("a composer reads once that the start of the score lies behind its first cues", async () => {
  // Resets the memory of having told.
  await reachMoment("opening");
  await openScore(
    cue(50, "osc(addr:a)") + cue(90, "osc(addr:b)") + cue(60, "rotate(dur:1)") + cue(400, "osc(addr:c)"),
  );
  const notice = () => document.querySelector("#velmora-notice .notice-message");
  tellOfSilentStart();
  expect(notice()).toBeNull();
  // At 200, the cues at 50 and 90 count; the rotation at 60 does not, and 400 lies ahead.
  jump(200);
  tellOfSilentStart();
  expect(notice()?.textContent).toContain("2 cues before it are left out");
  document.getElementById("velmora-notice")?.remove();
  tellOfSilentStart();
  expect(notice()).toBeNull();
});
