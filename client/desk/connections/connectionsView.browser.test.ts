/*
 * Opens the connections view over a small playing score, compares its list and lines with what the
 * cues say, then closes it with Escape. The score has one source that exists, `wheel`, and one
 * that does not, `lost`.
 */
import { expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { transport } from "../../state/transport.ts";
import { startPlayback } from "../../transport/playback.ts";
import { toggleConnectionsView } from "./connectionsView.ts";

const view = () => document.getElementById("connections-view");
const texts = (selector: string) =>
  Array.from(view()!.querySelectorAll(selector), ({ textContent }) => textContent);

test("the view shows who drives whom and what leads nowhere, and holds this screen until Escape", async () => {
  await openScore(`<rect x="10" width="20" height="20" data-velmora="rotate(uid:wheel)"/>
    <rect x="400" width="20" height="20" data-velmora="synth(uid:tone, freq:follow(wheel.norm, 90, 400), amp:follow(lost.t))"/>
    <rect x="600" width="20" height="20" data-velmora="osc(addr:/hit, trig:wheel)"/>`);
  startPlayback();
  toggleConnectionsView();
  await runFrame(0);
  expect(transport).toMatchObject({ isPlaying: true, isSeeking: true });
  // Grouped by source, so both targets of `wheel` come before `lost`, whereas the labels below
  // keep the order of the edges. The osc cue has no uid and goes by its cue's name.
  expect(texts(".connection-from, .connection-to")).toEqual([
    "wheel",
    "tone.freq90 – 400",
    "oscfires in passing",
    "lost",
    "tone.amp",
  ]);
  expect(texts(".connection-problems strong")).toEqual(["lost.t"]);
  expect(texts("svg text")).toEqual(["freq", "lost → amp", "fires"]);
  // `lost` gets a line too, from a point above the driven element.
  expect(view()!.querySelectorAll("path[d]")).toHaveLength(3);

  dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
  expect(view()).toBeNull();
  // The playhead is let go some time after the view has closed, hence the wait.
  await vi.waitFor(() => expect(transport).toMatchObject({ isPlaying: true, isSeeking: false }));
});
