/*
 * Pins down the wording and position of the complaints that checkCueText makes about mistyped
 * cues, and which cues pass without any. A table holds single texts with their first complaint; a
 * second test runs the same check over the demo scores, where nothing at all may be told.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { readDrawing } from "../../../../common/drawing/drawing.ts";
import { isCueId } from "../../../parser/kinds/cueWords.ts";
import { checkCueText } from "./checkCueText.ts";

// Each row has a text and its first complaint with a position, or undefined where none is due.
// Positions count from 0 in the whole text, not in the single cue. In “osc(addr:bell)
// drag(uid:puck” the second cue starts at 15 and its last character is its own index 12, so the
// complaint stands at 27. Complaints about a propagate template stand at 0, because places in the
// filled text do not match the written one.
test.each([
  ["synth(freq:440, glide:0,25)", "decimals have a point: 0.25 at 23"],
  ["rotate(1) speed(0,5)", "decimals have a point: 0.5 at 17"],
  ["rotate(0,90,180, dur:2)", "several values stand in brackets: [0, 90, 180] at 8"],
  ["scale(1,5)", "several values stand in brackets: [1, 5]; decimals have a point: 1.5 at 7"],
  ["color(red, blue)", "several values stand in brackets: [red, blue] at 14"],
  ["synth(freq:[440,220], dur:1)", undefined],
  ["drag(uid:puck) osc(addr:bell, click:1)", undefined],
  ["osc(addr:bell) drag(uid:puck", "a parenthesis is not closed at 27"],
  [
    "synth(freq:Pseq(220, 330, 440), dur:1)",
    "The last number of a pattern says how often it is played: 440 is never heard. Write Pseq(220, 330, 440, inf) at 26",
  ],
  ["synth(freq:Pseq(220, 330, 440, 4), amp:Pseq([0.1, 0.2], 2), dur:1)", undefined],
  ["syth(freq:330)", 'no cue begins like "syth(freq:330)". Do you mean “synth”? at 0'],
  ["Synth(freq:330)", 'no cue begins like "Synth(freq:330)". Do you mean “synth”? at 0'],
  ["synth freq:330", "parentheses stand around what a cue is told: synth(…) at 0"],
  ["synth(freq:330))", "a parenthesis too many at 15"],
  ["synth(freq:330, dur:1", "a parenthesis is not closed at 21"],
  ["synth(freq:330 dur:1)", "a comma is missing: freq:330, dur:1 at 15"],
  ["synth(freq=330)", "= can only stand between plain quotes, a colon follows a name: freq:330 at 10"],
  ["synth(freq:330; dur:1)", "a comma stands between two parameters: freq:330, dur:1 at 14"],
  ["fade(mode:in, dur:2s)", "numbers have no unit here: dur:2 at 19"],
  ["audio(src:Big bell.wav, amp:1)", 'several words stand in quotes: src:"Big bell.wav" at 14'],
  ["text(cycle:Good night all)", 'several words stand in quotes: cycle:"Good night all" at 16'],
  ["text(Good night)", 'a name stands before each value: pick:"Good night" at 10'],
  ['text("Good night, all")', 'a name stands before each value: pick:"Good night, all" at 5'],
  ["synth(freq 330)", "a colon follows a name: freq:330 at 11"],
  ["synth(freq:[330, 440, dur:1)", "a square bracket is not closed at 25"],
  ["trans(to:[buoy, Boje 1], dur:2)", 'several words stand in quotes: "Boje 1" at 21'],
  ["scale(values:[1 2])", "a comma is missing: 1, 2 at 16"],
  ["page(Pseq(shore:6s))", "numbers have no unit here: shore:6 at 17"],
  ['page("shore")', "the name of a page stands without quotes: shore at 5"],
  ["fade(out)", "a name stands before each value: mode:out at 8"],
  [
    `propagate(rotate(dur:\${1}))`,
    `nothing says what \${1} stands for. Write it after the cues, such as rnd(1, 4) at 0`,
  ],
  ["zoom(2)", "a name stands before each value: factor:2 at 5"],
  ["stop(sea)", "a name stands before each value: uid:sea at 8"],
  ["pause(5, count:true)", "a name stands before each value: dur:5 at 7"],
  ["color(red blue)", "several values stand in brackets: [red, blue] at 14"],
  ["page(shore, tide)", "several pages stand in a pattern: page(Pseq(shore, tide)) at 16"],
  ["nav(jump:B)", "an @ stands before a mark: jump@B at 8"],
  ["button(label:Up, trigger:nav(scroll@D))", 'a label stands in quotes: label:"Up" at 13'],
  ["button(label:'Up', trigger:fade(out))", "a name stands before each value: mode:out at 35"],
  ["button(label:'Up', trigger:osc(addr:up), tooltip:'louder', style(color:red))", undefined],
  ["text(pick)", 'expected ":", found ")", at character 10: text(pick▸) at 9'],
  ["video(file:sea, audio:true)", "1 stands here for true: audio:1 at 22"],
  ["video(file:sea, loop:true)", "“true” means nothing to “loop”, which takes a number at 21"],
])("%s: %s", (text, complaint) => {
  // Further complaints about the same text are not compared, so a row says nothing of them.
  const [first] = checkCueText(text);
  // Without a complaint, first is undefined and stays so through &&, which is what the rows with
  // undefined expect.
  expect(first && `${first.text} at ${first.at}`).toBe(complaint);
});

// Slips that would not keep a cue from firing count here as well as fatal complaints.
test("the cues of the demos are right", () => {
  // The folder is found from the working directory. File names come with their path below scores,
  // so “demo-” must begin the file at the top, or the topmost folder that holds it.
  const complaints = readdirSync("scores", { recursive: true, encoding: "utf8" })
    .filter((file) => file.startsWith("demo-") && file.endsWith(".svg"))
    .flatMap((file) => {
      // An element's cue is its data-velmora attribute. Where that is absent, an id that reads as
      // a cue takes its place; any other element gives an empty text.
      const { elements } = readDrawing(readFileSync(`scores/${file}`, "utf8"));
      const cues = elements.map(({ attributes: { "data-velmora": cue, id = "" } }) =>
        cue === undefined && isCueId(id) ? id : (cue ?? ""),
      );
      return cues.flatMap((cue) => checkCueText(cue).map(({ text }) => `${file}: ${text}`));
    });
  // Comparing the list itself, and not its length, makes a failure name each file with its
  // complaint.
  expect(complaints).toEqual([]);
});
