import { expect, test } from "vitest";
import { CUE_PREFIX_RE, isReservedPageName } from "./cueWords.ts";

test("a text is a cue when a cue name and a parenthesis open it", () => {
  const cues = ["audio(src:x)", "cue:ROTATE (90)", "stopwatch(a:1)", "oscOut(v:1)", "colour(#f00)"];
  const others = [" audio(src:x)", "audio", "layer1", "use(path:x)", "oscCtrlNode(a:1)"];
  expect(cues.filter((text) => !CUE_PREFIX_RE.test(text))).toEqual([]);
  expect(others.filter((text) => CUE_PREFIX_RE.test(text))).toEqual([]);
});

test("a page may bear a word that is a cue only before a parenthesis, and no other cue name", () => {
  const refused = ["Fade", "page", "AUDIOPOOL", "oscctrlnode", "choose", "inf", "stopwatch"];
  const free = ["page1", "intro", "zoom", "color", "speed", "display", "random"];
  expect(refused.filter((name) => !isReservedPageName(name))).toEqual([]);
  expect(free.filter((name) => isReservedPageName(name))).toEqual([]);
});
