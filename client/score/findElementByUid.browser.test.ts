/*
 * Checks how a uid leads to an element, by its id, its cues or its name in the drawing program,
 * and that repeated searches stay cheap without giving outdated answers.
 */
import { afterEach, expect, test, vi } from "vitest";
import { getUnresolvedRefs, noteSignalRef } from "../control/refs.ts";
import { findElementByUid } from "./findElementByUid.ts";

afterEach(() => {
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

test("an element is found by the uid of each of its cues, not by that of one it controls", () => {
  document.body.innerHTML = `<svg>
    <rect id="pad" data-velmora="ui(uid:panel, action:toggle) rotate(uid:knob, dur:4), fade(uid:'veil', dur:2)"/>
    <g id="panel"/>
    <rect id="scale(uid:old, to:2)"/>
    <g id="later" data-velmora="fade(uid:knob, dur:1)"/>
    <g id="g12" data-name="wind mill"/><g id="g13" data-name="panel"/>
  </svg>`;
  // Both the pad and the later group have a cue with the uid "knob", and the first in the document
  // wins. For "panel" the element with that id comes before the pad that controls it and the group
  // drawn under that name. "kno" is just the beginning of a uid and finds nothing.
  const names = ["knob", "veil", "panel", "old", "wind mill", "kno", "gone"];
  expect(names.map((uid) => findElementByUid(uid)?.id)).toEqual([
    "pad",
    "pad",
    "panel",
    "scale(uid:old, to:2)",
    "g12",
    undefined,
    undefined,
  ]);
  // Its signals go by the id, and what follows them by another name waits in vain.
  for (const source of ["wind mill", "g12"])
    noteSignalRef({ source, channel: "t" }, document.getElementById("pad")!, "");
  expect(getUnresolvedRefs().map(({ name }) => name)).toEqual(["wind mill.t"]);
});

test("many names cost one reading of the score, and what changes meanwhile is found at once", () => {
  document.body.innerHTML = `<svg><g id="score"/></svg>`;
  // The spy still calls the real method, so it counts readings without changing them.
  const reading = vi.spyOn(document, "querySelectorAll");
  findElementByUid("first");
  const once = reading.mock.calls.length;
  for (let number = 0; number < 150; number++) findElementByUid(`missing${number}`);
  expect(reading).toHaveBeenCalledTimes(once);

  const score = document.getElementById("score")!;
  score.setAttribute("data-velmora", "fade(uid:missing7, dur:1)");
  // Nothing is awaited after the change, so a mutation observer's callback would come too late for
  // this search.
  expect(findElementByUid("missing7")).toBe(score);
  score.remove();
  expect(findElementByUid("missing7")).toBeNull();
});
