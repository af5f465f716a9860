/*
 * Fires cues in a real browser and checks what is sent, what is reported and how a flash looks.
 * The output is replaced by a list, which the first two tests share, so nothing leaves the page.
 */
import { expect, test, vi } from "vitest";
import { fireCue } from "../../engine/fireCue.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { takeProblems } from "../../score/problems.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import "./oscCue.ts";

/**
 * vi.mock is moved above the imports, so the list it fills has to be hoisted with it.
 */
const sent = vi.hoisted(() => [] as { addr: string; own: boolean }[]);
vi.mock("../../control/oscOutput.ts", () => ({ sendOSC: (message: (typeof sent)[0]) => sent.push(message) }));

test("what a hand plays is this page's own, what the playhead plays everybody's, and no element is needed", async () => {
  const svg = await openScore(`<rect x="100" width="50" height="20" data-velmora="osc(addr:bell)"/>`);
  play(90, 110);
  byHand(() => fireCue("osc(addr:hand)", { element: svg.querySelector("rect"), force: true }));
  // Without an element each share is 0.5, and the density too: (1254.5 - 9) / 2491 = 0.5.
  fireCue("osc(addr:typed, pitch:midi(60), amp:0.8)", { force: true });
  expect(sent).toMatchObject([
    { addr: "bell", own: false },
    { addr: "hand", own: true },
    { addr: "typed", own: false, args: [3, 60, 0, 0.8, 0.5, 0.5] },
  ]);
});

// Six numbers come first, then the root, then the gate. A root without a gate is followed by 2, or
// it would be read as the gate.
test.each([
  ["", []],
  [", gate:1", [1]],
  [", root:48", [48, 2]],
  [", root:48, gate:0", [48, 0]],
])("a root and a gate are told apart by their places: %s", (written, last) => {
  // The list still holds the messages of earlier tests and rows, and the match below also counts
  // its entries.
  sent.length = 0;
  fireCue(`osc(addr:bell, pitch:midi(60)${written})`, { force: true });
  expect(sent).toMatchObject([{ args: [3, 60, 0, 0.5, 0.5, 0.5, ...last] }]);
});

test("what it cannot send is said as the score opens", async () => {
  const cues = [
    "pitch:midi(Pseq([60, 62]))",
    "pitch:Pseq([60, 62])",
    "pitch:midi(irand(48, 72)), if:k.t>0.5",
  ];
  const drawn = cues.map((more) => `<rect width="50" height="20" data-velmora="osc(addr:bell, ${more})"/>`);
  // Takes out what earlier tests may have left, so that only this score's problems are gathered.
  takeProblems();
  // Only the sign in the condition is escaped; the brackets that close the tags must stay.
  await openScore(drawn.join("").replaceAll(">0.5", "&gt;0.5"));
  const said: string[] = [];
  await vi.waitFor(() => {
    said.push(...takeProblems());
    expect(said).toEqual([expect.stringContaining("midi(Pseq"), expect.stringContaining("pitch:Pseq")]);
  });
});

test("a shape that was turned in its drawing program flashes in its place, and stays there", async () => {
  // The turn takes x, y to -y, x, so the middle is drawn at 310, 30. A swelling about any other
  // point would move it.
  const svg = await openScore('<rect transform="rotate(90)" x="20" y="-320" width="20" height="20"/>');
  const element = svg.querySelector("rect")!;
  const look = () => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return { middle: [x + width / 2, y + height / 2].map(Math.round), width: Math.round(width) };
  };
  const { middle, width } = look();
  fireCue("osc(addr:bell, flash:3, flashdur:10)", { element, force: true });
  // 2 of the 10 seconds, where the shape is swollen.
  for (const animation of element.getAnimations()) animation.currentTime = 2000;
  expect(look().middle).toEqual(middle);
  expect(look().width).toBeGreaterThan(width);
  // A finished animation without a fill no longer applies, so the drawn look has to be back.
  for (const animation of element.getAnimations()) animation.finish();
  expect(look()).toEqual({ middle, width });
});
