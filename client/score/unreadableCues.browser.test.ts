/*
 * Opens a score with a sound cue, then rewrites that cue with one mistake after another and waits
 * until the notice on the page names each. The imported cue modules are needed for their effects
 * alone.
 */
import { expect, test, vi } from "vitest";
import { updateCueElement } from "../engine/registerCue.ts";
import "../cues/audio/audio.ts";
import "../cues/image.ts";
import "../cues/o2p/o2p.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { reachMoment } from "../state/projectLife.ts";

test("a cue that is saved with a mistake while the score is open says so on the screen", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Opening clears what was noted before; "playable" must follow, since no notice is shown until
  // then.
  await reachMoment("opening");
  const svg = await openScore(`<rect id="boat" data-velmora="synth(dur:1)" width="5" height="5"/>`);
  await reachMoment("playable");
  const notice = () => document.getElementById("velmora-notice")?.textContent ?? "";
  // Characters count from 1: in "osc(addr:Fluß)" the ß is the 13th.
  for (const [text, problem] of [
    ["synth(freq=440)", `the rectangle “boat”: = can only stand between plain quotes`],
    ["osc(addr:Fluß)", `the rectangle “boat”: Without effect, at character 13`],
    ["fade(mode:fadein)", "Do you mean “in”?"],
    ["color([red, blu, GOLD, '#abc', none])", "“blu” means nothing to color. Do you mean “blue”?"],
    ["fade(target:nobody)", "there is no shape called “nobody”"],
    ["o2p(path:rver)", "there is no line called “rver”"],
    ["image(src:'Full moon.png')", "“Full moon.png” is not in the folder images"],
    ["audio(src:bll)", "“bll.wav” is not in the folder audio"],
  ] as const) {
    updateCueElement(svg.querySelector("#boat"), text);
    // Later problems are gathered for 300 ms before they are told, so the notice has to be polled.
    await vi.waitFor(() => expect(notice()).toContain(problem));
  }
  vi.restoreAllMocks();
});
