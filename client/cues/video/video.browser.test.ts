import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { writeMessage } from "../../../common/messages.ts";
import { get, set } from "../../control/paramBus.ts";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { makeScope } from "../../core/scope.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { takeProblems } from "../../score/problems.ts";
import { setVelmoraMute } from "../../sound/mute.ts";
import { panic } from "../../sound/panic.ts";
import { geometry } from "../../state/geometry.ts";
import { drawingScope, project, replaceDrawingScope } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { transport } from "../../state/transport.ts";
import { relocate } from "../../transport/jumps/relocate.ts";
import { roomNow } from "../../transport/room/roomNow.ts";
import { checkFilm } from "./checkFilm.ts";
import { findVideo } from "./findVideo.ts";
import "./video.ts";

/** 1.93 s of colours, 64 by 36 px. */
const FILM = new URL("./twoSeconds.webm", import.meta.url).href;

const told = openLineForTests();
let ended: string[] = [];

beforeEach(() => {
  project.currentProject = "piece";
  replaceDrawingScope(makeScope());
  vi.spyOn(localProjectFS, "isActiveForProject").mockReturnValue(true);
  vi.spyOn(localProjectFS, "addressOf").mockResolvedValue(FILM);
  ended = [];
  const note = (event: Event) => ended.push((event as CustomEvent<{ id: string }>).detail.id);
  addEventListener("velmora:cueComplete", note);
  return () => {
    removeEventListener("velmora:cueComplete", note);
    replaceDrawingScope(null);
    vi.restoreAllMocks();
  };
});

const films = () => [...document.querySelectorAll<HTMLVideoElement>(".cue-video")];

/** Lets the playhead meet a rectangle from 100 to 180, 20 to 70 that carries the cue. Answers the film as it starts. */
async function begin(cue: string): Promise<HTMLVideoElement> {
  const listening = new AbortController();
  const started = new Promise((resolve) => {
    const look = () => films()[0]?.style.visibility === "" && resolve(listening.abort());
    document.addEventListener("playing", look, { capture: true, signal: listening.signal });
  });
  await openScore(`<rect data-velmora="${cue}" x="100" y="20" width="80" height="50"/>`);
  play(150);
  await started;
  return films()[0]!;
}

test("who comes late sees a film of the others go on from where it is", async () => {
  await openScore('<rect id="screen" x="100" y="20" width="80" height="50"/>');
  await reachMoment("playable");
  expect(told).toContainEqual(expect.objectContaining({ type: "standing_request" }));
  const now = performance.now();
  handleSocketMessage(writeMessage("time_pong", { t0: now, serverNow: now }));
  const cue = { type: "cueVideo", params: { file: "a", loop: 0 } };
  const since = roomNow() - 20_000;
  const { left } = document.querySelector("#screen")!.getBoundingClientRect();
  const film = { kind: "video", element: "screen", cue, since, x: transport.playheadX - 60 };
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues: [film] }));
  await vi.waitFor(() => expect(films()[0]?.style.visibility).toBe(""));
  const { currentTime, duration } = films()[0]!;
  const rounds = ((roomNow() - since) / 1000 - currentTime) / duration;
  expect(Math.abs(rounds - Math.round(rounds)) * duration).toBeLessThan(0.4);
  // It came where the shape was then: the score has gone on since.
  const { x, width } = films()[0]!.getBoundingClientRect();
  expect(x + width / 2 - left).toBeCloseTo(20 + 60 * geometry.localScale!);
});

test("a film of the others goes as well where the score goes back to before its cue", async () => {
  await openScore('<rect id="screen" data-velmora="video(file:a, loop:0)" x="100" width="80" height="50"/>');
  relocate({ x: 300, cause: "restore" });
  await reachMoment("playable");
  const film = {
    kind: "video",
    element: "screen",
    cue: { type: "cueVideo", params: { file: "a", loop: 0 } },
  };
  const cues = [{ ...film, since: roomNow(), x: 300 }];
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues }));
  await vi.waitFor(() => expect(films()).toHaveLength(1));
  relocate({ x: 50, cause: "room jump" });
  expect(films()).toEqual([]);
});

test("a film that takes its time to load makes up for it", async () => {
  const address = new Promise<string>((resolve) => setTimeout(resolve, 400, FILM));
  vi.spyOn(localProjectFS, "addressOf").mockReturnValue(address);
  const since = performance.now();
  const film = await begin("video(file:a, loop:0)");
  const late = () => {
    const behind = (performance.now() - since) / 1000 - film.currentTime;
    return Math.abs(behind - Math.round(behind / film.duration) * film.duration);
  };
  expect(late()).toBeGreaterThan(0.2);
  await vi.waitFor(() => expect([film.playbackRate, late() < 0.1]).toEqual([1, true]));
});

test("a film carried by the score keeps its place and size in the drawing at any zoom", async () => {
  const film = await begin("video(file:a, location:scroll, w:40, h:20, loop:0, offsetX:5)");
  const drawing = document.querySelector<SVGSVGElement>("#score")!;
  const inDrawing = () => {
    const toDrawing = DOMMatrix.fromMatrix(drawing.getScreenCTM()!).inverse();
    const { left, top, right, bottom } = film.getBoundingClientRect();
    const [start, end] = [new DOMPoint(left, top), new DOMPoint(right, bottom)].map((corner) =>
      corner.matrixTransform(toDrawing),
    );
    return [start!.x, start!.y, end!.x, end!.y].map(Math.round);
  };
  // Half a pixel for each unit of the drawing: an offset of 5 px is 10 units.
  expect(inDrawing()).toEqual([130, 35, 170, 55]);
  Object.assign(drawing.style, { width: "1500px", height: "150px" });
  document.getElementById("scrollStage")!.style.transform = "translate(-90px, 10px)";
  await vi.waitFor(() => expect(inDrawing()).toEqual([130, 35, 170, 55]));
  expect(film.parentElement!.id).toBe("scrollStage");
});

test("a film at the foot of the window leaves the buttons there in reach", async () => {
  const controls = document.createElement("div");
  controls.id = "controls";
  controls.style.cssText = "position: fixed; inset: 160px 0 0";
  document.documentElement.append(controls);
  onTestFinished(() => controls.remove());
  const film = await begin("video(file:a, w:40, h:50, loop:0)");
  expect(film.getBoundingClientRect().bottom).toBe(160);
});

test("with follow it stays on an element that moves", async () => {
  const film = await begin("video(file:a, location:scroll, w:40, h:20, loop:0, follow:1)");
  const before = film.getBoundingClientRect().x;
  document.querySelector("rect")!.setAttribute("transform", "translate(60 0)");
  await runFrame(performance.now());
  expect(film.getBoundingClientRect().x - before).toBeCloseTo(30);
});

test("its end is told once, and nothing is left, however it ends", async () => {
  const ways: Record<string, (film: HTMLVideoElement) => void> = {
    "": () => {},
    "hold:2, loop:0": () => {},
    "loop:0": (film) => film.click(),
    "loop:0, backdrop:1": () => document.querySelector<HTMLElement>(".cue-video-backdrop")!.click(),
    "loop:0, size:fs": () => document.querySelector<HTMLElement>(".cue-video-close")!.click(),
    "loop:0, layer:back": () => dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" })),
    "loop:0, controls:1": () => drawingScope()!.dispose(),
    "loop:0, closeBtn:0": () => relocate({ x: 0, cause: "rewind" }),
    "loop:0, center:1": () => relocate({ x: 50, cause: "mark" }),
  };
  for (const [parameters, end] of Object.entries(ways)) {
    replaceDrawingScope(makeScope());
    ended = [];
    const film = await begin(`video(file:a, uid:film, ${parameters || "in:1"})`);
    end(film);
    await vi.waitFor(() => expect(document.querySelector("[class^=cue-video]")).toBeNull(), 9000);
    expect([parameters, ...ended]).toEqual([parameters, "film"]);
  }
});

test("grains jump between their starts on one element, and end after as many as the cue counts", async () => {
  const starts: number[] = [];
  const note = () => starts.push(films()[0]!.currentTime);
  document.addEventListener("seeking", note, { capture: true });
  onTestFinished(() => document.removeEventListener("seeking", note, { capture: true }));
  const film = await begin("video(file:a, in:[1, 0.5, 0.2], seg:0.1, loop:3, speed:-2)");
  expect(film.playbackRate).toBe(2);
  await vi.waitFor(() => expect(films()).toEqual([]), 9000);
  expect(starts.map((start) => start.toFixed(1))).toEqual(["1.0", "0.5", "0.2"]);
});

test("a cue fired again starts its film anew, visible again after a fade, unless it asks for a new one", async () => {
  const film = await begin("video(file:a, out:0.01, hold:0.5, loop:0)");
  await vi.waitFor(() => expect(getComputedStyle(film).opacity).toBe("0"));
  const fire = (cue: string) => fireCue(cue, { element: document.querySelector("rect") });
  fire("video(file:a, in:1, opacity:0.5)");
  await vi.waitFor(() => expect(film.currentTime).toBeGreaterThanOrEqual(1));
  await vi.waitFor(() => expect(getComputedStyle(film).opacity).toBe("0.5"));
  await vi.waitFor(() => expect(film.currentTime).toBeGreaterThanOrEqual(1.6));
  fire("video(file:a, new:1)");
  await vi.waitFor(() => expect(films().length).toBe(2));
});

test("another cue shows the film that still plays in a size and place of its own", async () => {
  await begin("video(file:a, hold:60, w:64, h:36)");
  const look = () => films().map(({ style }) => [style.width, style.left]);
  const [[, before]] = look() as [[string, string]];
  fireCue("video(file:a, hold:60, w:320, h:180, offsetX:200)", { element: document.querySelector("rect") });
  const left = `${Number.parseFloat(before) + 200 - (320 - 64) / 2}px`;
  await vi.waitFor(() => expect(look()).toEqual([["320px", left]]));
});

test("a film falls silent with all else, and is heard again after a mute, but not after a panic", async () => {
  const film = await begin("video(file:x, sound:1, hold:60)");
  setVelmoraMute(true);
  expect(film.muted).toBe(true);
  setVelmoraMute(false);
  expect([film.muted, film.paused]).toEqual([false, false]);
  panic();
  setVelmoraMute(false);
  expect([film.muted, film.paused]).toEqual([true, false]);
});

test("where the browser refuses sound, the picture plays, and its sound comes with the first touch", async () => {
  const plays = HTMLMediaElement.prototype.play;
  let isTouched = false;
  vi.spyOn(HTMLMediaElement.prototype, "play").mockImplementation(async function (this: HTMLMediaElement) {
    if (!this.muted && !isTouched) throw new DOMException("Nobody has touched this page", "NotAllowedError");
    return plays.call(this);
  });
  const film = await begin("video(file:a, audio:1, loop:0)");
  await vi.waitFor(() => expect([film.muted, film.paused]).toEqual([true, false]));
  expect(document.getElementById("touch-notice")).not.toBeNull();
  isTouched = true;
  document.body.dispatchEvent(new PointerEvent("pointerup", { bubbles: true }));
  expect([film.muted, film.paused]).toEqual([false, false]);
  await vi.waitFor(() => expect(document.getElementById("touch-notice")).toBeNull());
});

test.each([true, false])(
  "a film that waits for a touch altogether then goes on where the others are: silent %s",
  async (isSilent) => {
    let isTouched = false;
    let skipped = 0;
    const now = performance.now.bind(performance);
    vi.spyOn(performance, "now").mockImplementation(() => now() + skipped);
    const plays = HTMLMediaElement.prototype.play;
    vi.spyOn(HTMLMediaElement.prototype, "play").mockImplementation(async function (this: HTMLMediaElement) {
      if (!isTouched) throw new DOMException("It saves power", "NotAllowedError");
      return plays.call(this);
    });
    await openScore(
      `<rect data-velmora="video(file:a, audio:${isSilent ? 0 : 1}, loop:0)" x="100" width="80" height="50"/>`,
    );
    play(150);
    await vi.waitFor(() => expect(document.getElementById("touch-notice")).not.toBeNull());
    const film = films()[0]!;
    await vi.waitFor(() => expect(film.muted).toBe(true));
    skipped += 1000;
    isTouched = true;
    document.body.dispatchEvent(new PointerEvent("pointerup", { bubbles: true }));
    await vi.waitFor(() => expect(film.currentTime).toBeGreaterThan(1));
    await vi.waitFor(() => expect([film.paused, film.muted]).toEqual([false, isSilent]));
  },
);

test("one touch lets later films sound where the browser allows only what was loaded by a touch", async () => {
  const { load, play: plays } = HTMLMediaElement.prototype;
  const allowed = new WeakSet<HTMLMediaElement>();
  let isTouch = true;
  vi.spyOn(HTMLMediaElement.prototype, "load").mockImplementation(function (this: HTMLMediaElement) {
    if (isTouch) allowed.add(this);
    load.call(this);
  });
  vi.spyOn(HTMLMediaElement.prototype, "play").mockImplementation(async function (this: HTMLMediaElement) {
    if (!this.muted && !allowed.has(this)) throw new DOMException("Too long ago", "NotAllowedError");
    return plays.call(this);
  });
  document.body.dispatchEvent(new PointerEvent("pointerup", { bubbles: true }));
  isTouch = false;
  for (let count = 0; count < 8; count++) {
    replaceDrawingScope(makeScope());
    const film = await begin("video(file:a, audio:1, loop:0, controls:1)");
    expect([count, film.muted, film.paused]).toEqual([count, false, false]);
    drawingScope()!.dispose();
  }
});

test("a film that the device has paused goes on where the others are, and one that a hand has paused does not", async () => {
  let skipped = 0;
  const now = performance.now.bind(performance);
  vi.spyOn(performance, "now").mockImplementation(() => now() + skipped);
  const film = await begin("video(file:a, loop:0, controls:1)");
  const pause = async () => {
    film.pause();
    await new Promise((resolve) => film.addEventListener("pause", resolve, { once: true }));
  };
  skipped += 2000;
  await pause();
  film.currentTime = 0.2;
  skipped += 1000;
  document.dispatchEvent(new Event("visibilitychange"));
  await vi.waitFor(() => expect(film.paused).toBe(false));
  expect(film.currentTime).toBeGreaterThanOrEqual(1.2);
  await pause();
  skipped += 1000;
  fireCue("video(file:a, in:0.1, loop:0)", { element: document.querySelector("rect") });
  await vi.waitFor(() => expect(film.paused).toBe(false));
  expect(film.currentTime).toBeLessThan(1);
  film.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  await pause();
  document.dispatchEvent(new Event("visibilitychange"));
  expect(film.paused).toBe(true);
});

test("opacity and speed follow signals, and others can follow the film", async () => {
  set("fader.t", 0.25);
  const cue =
    "video(file:a, uid:film, loop:0, fadeIn:0.1, opacity:follow(fader.t), speed:follow(fader.t, 0, 100))";
  const film = await begin(cue);
  expect(film.playbackRate).toBe(16);
  await vi.waitFor(() => expect(getComputedStyle(film).opacity).toBe("0.25"));
  const startsAgain = new Promise((resolve) => film.addEventListener("seeking", resolve, { once: true }));
  fireCue(cue, { element: document.querySelector("rect") });
  await startsAgain;
  expect([getComputedStyle(film).opacity, film.playbackRate]).toEqual(["0.25", 16]);
  set("fader.t", 0);
  expect([getComputedStyle(film).opacity, film.playbackRate]).toEqual(["0", 1]);
  await vi.waitFor(() => expect(get("film.t")).toBeGreaterThan(0));
});

test("a film is looked for in the project, then among those of all projects", async () => {
  vi.mocked(localProjectFS.isActiveForProject).mockReturnValue(false);
  const complaint = vi.spyOn(console, "error").mockReturnValue();
  const there = new Set(["shared/video/sea%20%231.mp4", "scores/piece/video/a.MOV"]);
  vi.stubGlobal("fetch", async (address: string) => {
    if (address.includes("cut")) throw new TypeError("Failed to fetch");
    return new Response(null, { status: there.has(address) ? 200 : 404 });
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  for (const [file, address] of [
    ["sea #1", "shared/video/sea%20%231.mp4"],
    ["a.MOV", "scores/piece/video/a.MOV"],
  ] as const)
    expect(await findVideo(file)).toBe(address);
  expect(complaint).not.toHaveBeenCalled();
  expect(await findVideo("cut.avi")).toBe("scores/piece/video/cut.avi.mp4");
  expect(complaint).toHaveBeenCalledOnce();
});

test("a film that cannot be played is told of before its turn", async () => {
  takeProblems();
  await checkFilm("sea");
  expect(takeProblems()).toEqual([]);
  vi.mocked(localProjectFS.addressOf).mockResolvedValue(URL.createObjectURL(new Blob(["no film"])));
  await checkFilm("sea");
  expect(takeProblems()).toEqual([expect.stringContaining("the film “sea” is damaged")]);

  vi.mocked(localProjectFS.addressOf).mockResolvedValue(URL.createObjectURL(new Blob(["none, either"])));
  const check = checkFilm("sea");
  await reachMoment("opening");
  await check;
  expect(takeProblems()).toEqual([]);
});
