/*
 * Checks what a page tells the room about itself: the width of its own drawing, and the opening of
 * a piece that happened before there was a connection. Messages sent are collected in one list and
 * compared with what is expected.
 */
import { expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage, setSocketEnabled } from "../../core/room.ts";
import { mountScore, shapeScore } from "../../score/mountScore.ts";
import { parseScore } from "../../score/parseScore.ts";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { takeSpeed, tellOpening } from "./joinTransport.ts";

const told = openLineForTests();

test("a page says how long its own drawing is, whatever the room still holds to", () => {
  project.currentProject = "piece";
  document.body.innerHTML = `<div id="scoreContainer"></div>`;
  const drawing = parseScore(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 5000 200"/>`);
  shapeScore(mountScore(document.getElementById("scoreContainer")!, drawing), "auto");
  handleSocketMessage(
    JSON.stringify({
      type: "sync",
      isInitialSync: true,
      state: { project: "piece", scoreWidth: 4000, duration: 60_000, playheadX: 0, isPlaying: false },
    }),
  );
  // The room's 4000 is taken into the geometry, yet the width reported must still be 5000, from
  // the drawing's viewBox.
  expect(geometry.scoreWidth).toBe(4000);
  expect(told.filter(({ type }) => type === "score_meta").at(-1)).toMatchObject({ scoreWidth: 5000 });
});

test("a page that opens a piece before it has a line says so on that line", async () => {
  // With the socket off, the two calls that follow have no line to send on; their messages must
  // wait until one opens.
  setSocketEnabled(false);
  tellOpening("reef", "tide", true);
  takeSpeed();
  vi.stubGlobal(
    "WebSocket",
    class extends WebSocket {
      constructor(address: string) {
        super(address);
        // Put off by a timer because onopen can only be assigned once the constructor has
        // returned.
        setTimeout(() => this.onopen?.(new Event("open")));
      }
    },
  );
  setSocketEnabled(true);
  await vi.waitFor(() => expect(told.length).toBeGreaterThan(0));
  // Pings are left out, as they do not belong to the opening. The rest must match in number and
  // order: the reset comes before the speed.
  expect(told.filter(({ type }) => type !== "time_ping")).toMatchObject([
    { type: "reset_project_state", project: "reef", after: "tide" },
    { type: "set_speed_multiplier", source: "preferences" },
  ]);
});
