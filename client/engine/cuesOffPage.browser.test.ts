import { expect, test, vi } from "vitest";
import "./cuesOffPage.ts";
import "../cues/osc/oscCue.ts";
import { reachMoment } from "../state/projectLife.ts";
import { registerCues } from "./registerCue.ts";
import { openScore } from "./scoreForTests.ts";

test("what was drawn beside the page is told, also when it comes with a save, and nothing that belongs there", async () => {
  await reachMoment("opening");
  const dot = (x: number, cue: string, more = "") =>
    `<rect x="${x}" width="20" height="20" data-velmora="osc(addr:${cue})" ${more}/>`;
  const svg = await openScore(
    dot(970, "a") +
      dot(990, "b") +
      dot(1005, "c") +
      dot(-40, "d") +
      dot(1400, "e, trig:auto") +
      dot(1400, "f, trig:manual") +
      dot(1400, "g", 'style="display:none"') +
      `<rect id="later" x="1300" width="9" height="9"/>`,
  );
  await reachMoment("playable");
  const notice = () => document.getElementById("velmora-notice")?.textContent ?? "";
  await vi.waitFor(() => expect(notice()).toContain("2 cues lie outside of the page"));
  const later = svg.querySelector("#later")!;
  later.setAttribute("data-velmora", "osc(addr:h)");
  registerCues([later]);
  await vi.waitFor(() => expect(notice()).toContain("3 cues lie outside of the page"));
});
