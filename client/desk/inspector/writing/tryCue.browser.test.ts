/*
 * Tries cues on small scores in a browser, and checks what this screen shows or plays, what other
 * screens are told, and what is undone once the element's cue is rewritten. Each test opens its
 * own score before it looks up elements. The first moves time on with `pass`, the second polls for
 * sound and text, and `told` collects messages for the whole file.
 */
import { expect, test, vi } from "vitest";
import { writeMessage } from "../../../../common/messages.ts";
import { pass, testInOwnTime } from "../../../animation/animationForTests.ts";
import { velmoraAnimRegistry } from "../../../animation/registry.ts";
import { openLineForTests } from "../../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../../core/room.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { isSounding } from "../../../engine/sounds.ts";
import { rewriteCue } from "../../../projects/saved/rewriteCue.ts";
import { project } from "../../../state/project.ts";
import { shownElements } from "../../../state/shownElements.ts";
import { ownTransport } from "../../../state/transport.ts";
import "../../../cues/fade/fade.ts";
import "../../../cues/pause/pauseCue.ts";
import "../../../cues/rotate/rotate.ts";
import "../../../cues/synth/synth.ts";
import "../../../cues/text/text.ts";
import "../../../cues/ui/ui.ts";
import { tryCue } from "./tryCue.ts";

testInOwnTime();
const told = openLineForTests();

test("a tried cue is seen at once, wherever the playhead stands, and leads no other screen", async () => {
  await openScore(`<rect id="wheel" data-velmora="rotate(dur:9)" x="400" width="20" height="20"/>
    <rect id="lamp" x="500" width="20" height="20"/>`);
  const of = (id: string) => document.getElementById(id)!;
  await tryCue(of("wheel"), "rotate(dur:4, uid:w)");
  expect(await tryCue(of("lamp"), "fade(dur:2)")).toBe(false);
  await pass(1);
  // A pass of 1 is a quarter of `dur:4`, and half of `dur:2` for the lamp below.
  expect(velmoraAnimRegistry["w"]?.cfg).toMatchObject({ sync: false, _currentT: 0.25 });
  expect(Number(of("lamp").style.opacity)).toBeCloseTo(0.5);
  // Once it is saved, it waits for the playhead as on all others.
  await rewriteCue(of("lamp"), "fade(dur:2)");
  await pass(1);
  // A trial still running would be beyond 0.5 by now.
  expect(Number(of("lamp").style.opacity)).toBe(0);
});

test("a tried tone sounds for as long as the playhead would need, and a tried text is shown", async () => {
  await openScore(
    `<rect id="wide" x="400" width="20" height="20"/><rect id="door" x="500" width="20" height="20"/>`,
  );
  // The tone has no `dur`, so its length is its region's share of the score's width, taken of
  // these ten seconds.
  ownTransport.duration = 10_000;
  Object.assign(project, { currentProject: "piece", _projectLoaded: true });
  const of = (id: string) => document.getElementById(id)!;
  await tryCue(of("wide"), "synth(freq:330, waveform:none, uid:tone)");
  await vi.waitFor(() => expect(isSounding("tone")).toBe(true));
  // The limit lies below the five seconds that a sound gets without a region, so passing shows
  // that the end came from the region.
  await vi.waitFor(() => expect(isSounding("tone")).toBe(false), 3000);
  // True, since a pause is not among the kinds that are tried on one screen: it is left waiting
  // for the playhead.
  expect(await tryCue(of("door"), "pause(3)")).toBe(true);
  await tryCue(of("door"), "text(cycle:['breathe in', 'hold'], dur:3)");
  await vi.waitFor(() => expect(document.body.textContent).toContain("breathe in"));

  // Who comes late asks what stands on the others' screens.
  handleSocketMessage(writeMessage("standing_request", { project: "piece" }));
  // The tried text is on show at this moment, so an empty `cues` means that it is not passed on to
  // a screen that asks.
  await vi.waitFor(() => expect(told).toContainEqual({ type: "standing_cues", project: "piece", cues: [] }));
});

test("what a tried cue hides is kept by nobody, and there again after the trial", async () => {
  await openScore(
    `<rect id="door" x="500" width="20" height="20"/><rect id="lamp" x="600" width="20" height="20"/>`,
  );
  const door = document.getElementById("door")!;
  const isLampSeen = () => document.getElementById("lamp")!.checkVisibility();
  // A trial dispatches the cue without waiting for a click or the playhead, so with either trigger
  // the lamp has to vanish at once.
  for (const trig of ["click:1", "trig:playhead"]) {
    await tryCue(door, `ui(uid:lamp, visible:false, ${trig})`);
    expect(isLampSeen()).toBe(false);
    // Rewriting the cue, here to nothing, is what ends the trial and brings the lamp back.
    await rewriteCue(door, "");
    expect(isLampSeen()).toBe(true);
  }
  // Checked after both rounds: neither hiding nor showing again may leave an entry behind.
  expect(shownElements()?.snapshot()).toEqual({});
});
