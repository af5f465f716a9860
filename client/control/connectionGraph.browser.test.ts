import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { parseCueToAST } from "../parser/parseCue.ts";
import { beginGraphScan, collectGraphEdges, dropGraphFor } from "./connectionGraph.ts";
import { describeEdges, edgesFrom, edgesTo, getEdges } from "./edges.ts";
import { set } from "./paramBus.ts";
import { getUnresolvedRefs, noteRef, reportUnresolvedRefs, setUidResolver } from "./refs.ts";

const SVG = "http://www.w3.org/2000/svg";
let drawing: SVGSVGElement;

beforeEach(() => {
  drawing = document.body.appendChild(document.createElementNS(SVG, "svg"));
  setUidResolver((uid) => drawing.querySelector(`[data-velmora*="uid:${uid}"]`));
});
afterEach(() => {
  drawing.remove();
  vi.restoreAllMocks();
});

/** Draws an element with a cue and reads it, as a scan does. */
function draw(cue: string, parent: Element = drawing): Element {
  const element = parent.appendChild(document.createElementNS(SVG, "rect"));
  element.setAttribute("data-velmora", cue);
  collectGraphEdges(element, cue, parseCueToAST(cue)!);
  return element;
}

test("the score's connections are edges, and a rescan repeats none", () => {
  for (let scan = 0; scan < 2; scan++) {
    beginGraphScan(drawing);
    draw("synth(uid:bass, freq:follow(fx.t, 90, 2000), trig:mover)");
    draw("synth(uid:lead, amp:mul(follow(fx.t), follow(/pedal/1), 0.5))");
    draw("synth(uid:bell, freq:440, trig:pad.left.x>0.7)");
    draw("video(uid:film, src:a.mp4, opacity:follow(fx.t))");
    draw("synth(freq:440, trig:Click)");
  }
  expect(describeEdges()).toEqual([
    "fx.t → bass.freq (90 to 2000)",
    "mover fires bass",
    "fx.t → lead.amp",
    "/pedal/1 → lead.amp",
    "pad.left.x fires bell",
    "fx.t → film.opacity",
  ]);
  expect(edgesFrom("fx").map(({ to }) => `${to.uid}.${to.param}`)).toEqual([
    "bass.freq",
    "lead.amp",
    "film.opacity",
  ]);
  expect(edgesTo("bass").map(({ kind, map }) => [kind, map?.range])).toEqual([
    ["signal", [90, 2000]],
    ["trigger", undefined],
  ]);
  expect(getEdges().find(({ from }) => from.address)?.from).toEqual({ address: "/pedal/1" });
});

test("a scan of one part, a changed cue and a page that closes touch only their own edges", () => {
  beginGraphScan(drawing);
  const first = draw("synth(uid:first, freq:follow(fx.t))");
  draw("synth(uid:second, freq:follow(fx.t))");
  const group = drawing.appendChild(document.createElementNS(SVG, "g"));
  beginGraphScan(group);
  draw("synth(uid:third, freq:follow(fx.t))", group);
  expect(edgesFrom("fx").map(({ to }) => to.uid)).toEqual(["first", "second", "third"]);
  dropGraphFor(first);
  group.remove();
  expect(edgesFrom("fx").map(({ to }) => to.uid)).toEqual(["second"]);
});

test("names that lead nowhere are reported, whatever order the score has", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  beginGraphScan(drawing);
  const working = "freq:follow(late.t), pan:follow(transport.t), cutoff:follow(/pedal/1)";
  const cue = `synth(${working}, amp:follow(gone.t), frq:follow(late.t))`;
  const early = draw(cue);
  const elsewhere = "display(uid:late, anything:follow(late.t), dec:follow(late.t))";
  draw(elsewhere);
  const zoom = "zoom(factor:follow(late.t))";
  draw(zoom);
  const button = "button(trigger:fade(dur:follow(lost.t)))";
  draw(button);
  noteRef({ kind: "trig", name: "mover", el: early, cueExpr: cue, resolve: () => null });
  expect(getUnresolvedRefs().map(({ name }) => name)).toEqual([
    "gone.t",
    "cueSynth.frq",
    "late.dec",
    "cueZoom.factor",
    "lost.t",
    "mover",
  ]);
  reportUnresolvedRefs();
  expect(warn.mock.calls.flat()).toEqual([
    `[refs] "gone.t" names nothing in this score: ${cue}`,
    `[refs] "cueSynth.frq" cannot follow a signal: ${cue}`,
    `[refs] "late.dec" cannot follow a signal: ${elsewhere}`,
    `[refs] "cueZoom.factor" cannot follow a signal: ${zoom}`,
    `[refs] "lost.t" names nothing in this score: ${button}`,
    `[refs] "mover" names nothing in this score: ${cue}`,
  ]);
});

test("what was meant for a signal is named, and one from outside is found once it has spoken", () => {
  beginGraphScan(drawing);
  draw("synth(amp:mul(follow(fader), 2), pan:follow(pedal.x), if:fader>0.7)");
  draw("audio(src:a.wav, amp:follow(transport.t))");
  set("pedal.x", 0.5);
  const names = getUnresolvedRefs().map(({ name }) => name);
  expect(names).toEqual(["mul(follow(fader), 2)", "fader>0.7", "a.wav.amp"]);
});
