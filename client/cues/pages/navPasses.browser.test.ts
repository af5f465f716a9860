import { expect, test, vi } from "vitest";
import { handleSocketMessage } from "../../core/room.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { relocate } from "../../transport/jumps/relocate.ts";
import "../../engine/registerCue.ts";
import "../../transport/room/followRoom.ts";
import "./navCue.ts";

const hear = (message: object) => handleSocketMessage(JSON.stringify(message));

/** Plays over the end of the repeat, and answers whether the score went back. */
function goesBack(): boolean {
  relocate({ x: 280, cause: "script" });
  play(290, 302);
  return transport.playheadX < 290;
}

test("a newcomer repeats what the room has yet to repeat, and everybody does again where a performer goes back", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  await openScore(
    `<text id="F" x="100" y="20">F</text>
     <rect data-velmora="nav(jump@F, repeats:2, uid:again)" x="300" width="4" height="9"/>`,
  );
  project.currentProject = "piece";
  hear({ type: "repeat_state_map", project: "reef", jumpPasses: { again: 2 } });
  hear({ type: "repeat_state_map", project: "piece", jumpPasses: { again: 1 } });
  expect([goesBack(), goesBack()]).toEqual([true, false]);

  hear({ type: "jump", playheadX: 50, elapsedTime: 5000 });
  expect(goesBack()).toBe(true);
  // Another page was the first to meet it: the score has gone back with that one.
  hear({ type: "jump", playheadX: 100, elapsedTime: 10_000, source: "cue", cue: "again", pass: 2 });
  expect(goesBack()).toBe(false);
  project.currentProject = undefined;
});
