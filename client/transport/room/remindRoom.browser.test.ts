import { expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage, isConnected, setSocketEnabled } from "../../core/room.ts";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import "./followRoom.ts";

const told = openLineForTests();

test("a playing page gives a server that was started again its place, and plays on until that has heard", () => {
  document.body.innerHTML = `<span id="play-icon"></span>`;
  geometry.scoreWidth = 1000;
  project._projectLoaded = true;
  Object.assign(transport, { duration: 100_000, playheadX: 500, elapsedTime: 50_000, isPlaying: true });
  const hear = (state: object, isInitialSync?: true) =>
    handleSocketMessage(JSON.stringify({ type: "sync", state: { playheadX: 0, ...state }, isInitialSync }));

  hear({ isPlaying: false, isNew: true }, true);
  expect(told).toContainEqual(expect.objectContaining({ type: "play", playheadX: 500 }));
  hear({ isPlaying: false, isNew: true });
  expect(transport).toMatchObject({ isPlaying: true, playheadX: 500 });
  hear({ isPlaying: false });
  expect(transport).toMatchObject({ isPlaying: false, playheadX: 0 });
});

test("a page that is back after a short cut of its line reminds nobody of a project that has yet to begin", async () => {
  const state = { isPlaying: false, isNew: true, playheadX: 0, beginning: "a" };
  const hear = (isInitialSync?: true) =>
    handleSocketMessage(JSON.stringify({ type: "sync", state, isInitialSync }));
  hear();
  transport.isPlaying = true;
  hear(true);
  expect([told, transport.isPlaying]).toEqual([[], false]);
});

test("who comes from outside offers a place, and moves nobody", async () => {
  setSocketEnabled(false);
  setSocketEnabled(true);
  await vi.waitFor(() => expect(isConnected()).toBe(true));
  Object.assign(transport, { playheadX: 500, elapsedTime: 50_000, isPlaying: true });
  const state = { isPlaying: false, isNew: true, playheadX: 0 };
  handleSocketMessage(JSON.stringify({ type: "sync", isInitialSync: true, state }));
  const moves = told.filter(({ type }) => type === "play" || type === "jump");
  const place = { source: "restore", playheadX: 500 };
  expect(moves).toMatchObject([
    { type: "jump", ...place },
    { type: "play", ...place },
  ]);
});
