import { expect, test, vi } from "vitest";
import { updateCueElement } from "../engine/registerCue.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { reachMoment } from "../state/projectLife.ts";

test("a cue that is saved with a mistake while the score is open says so on the screen", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  await reachMoment("opening");
  const svg = await openScore(`<rect id="boat" data-velmora="synth(dur:1)" width="5" height="5"/>`);
  await reachMoment("playable");
  const notice = () => document.getElementById("velmora-notice")?.textContent ?? "";
  for (const [text, problem] of [
    ["synth(freq=440)", "= can only stand between plain quotes"],
    ["o2p(path:Fluß)", "without effect, at character 13"],
  ] as const) {
    updateCueElement(svg.querySelector("#boat"), text);
    await vi.waitFor(() => expect(notice()).toContain(`<rect id="boat"> ${problem}`));
  }
  vi.restoreAllMocks();
});
