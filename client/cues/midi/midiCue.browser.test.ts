import { expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { relocate } from "../../transport/jumps/relocate.ts";
import "./midiCue.ts";

const told = openLineForTests();

test("the playhead plays a note for everybody, a hand one of this page alone, and each ends in time or with a jump", async () => {
  const svg = await openScore(
    `<rect x="100" width="50" height="20" data-velmora="midi(note:60, dur:0.05)"/>`,
  );
  play(90, 110);
  fireCue("midi(note:64, dur:0.05)", { element: svg.querySelector("rect"), byClick: true, force: true });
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
