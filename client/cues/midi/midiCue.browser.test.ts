import { expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { relocate } from "../../transport/jumps/relocate.ts";
import "../osc/oscCue.ts";
import "./midiCue.ts";

const told = openLineForTests();

test("the playhead plays a note for everybody, a hand one of this page alone, and each ends in time or with a jump", async () => {
  const svg = await openScore(
    `<rect x="100" width="50" height="20" data-velmora="midi(note:60, dur:0.05)"/>`,
  );
  play(90, 110);
  byHand(() => fireCue("midi(note:64, dur:0.05)", { element: svg.querySelector("rect"), force: true }));
  const notes = () => told.filter(({ type }) => type === "midi_note");
  await vi.waitFor(() => expect(notes()).toHaveLength(4));
  expect(notes()).toMatchObject([
    { note: 60, vel: 80, gate: 1, own: false },
    { note: 64, vel: 80, gate: 1, own: true },
    { note: 60, vel: 0, gate: 0, own: false },
    { note: 64, vel: 0, gate: 0, own: true },
  ]);
  told.length = 0;
  fireCue("midi(note:62, dur:60)", { element: svg.querySelector("rect"), force: true });
  relocate({ x: 0, cause: "room clock" });
  expect(notes()).toMatchObject([{ gate: 1 }]);
  relocate({ x: 0, cause: "rewind" });
  expect(notes()).toMatchObject([{ gate: 1 }, { note: 62, gate: 0 }]);
});

test("a note that lasts ends with its own cue, or as nobody plays on there", async () => {
  const svg = await openScore(`<rect x="100" width="50" height="20" data-velmora="midi()"/>`);
  const fire = (cue: string) => fireCue(cue, { element: svg.querySelector("rect"), force: true });
  for (const cue of ["midi(note:60)", "midi(note:62)", "midi(note:60, gate:0)", "osc(addr:a, gate:1)"])
    fire(cue);
  told.length = 0;
  relocate({ x: 0, cause: "mark" });
  relocate({ x: 50, cause: "mark" });
  expect(told).toMatchObject([
    { type: "midi_note", note: 62, gate: 0 },
    { type: "osc_value", addr: "a", args: expect.toSatisfy((args: number[]) => args.at(-1) === 0) },
  ]);
});
