import { beforeEach, expect, test, vi } from "vitest";
import { writeMessage } from "../../common/messages.ts";
import { set } from "../control/paramBus.ts";
import { openLineForTests } from "../core/openLineForTests.ts";
import { handleSocketMessage } from "../core/room.ts";
import { makeScope } from "../core/scope.ts";
import { fireCue } from "../engine/fireCue.ts";
import { updateCueElement } from "../engine/registerCue.ts";
import { jump, openScore, play } from "../engine/scoreForTests.ts";
import { project, replaceDrawingScope } from "../state/project.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { relocate } from "../transport/jumps/relocate.ts";
import "../engine/stopCue.ts";
import "./buttons/handOverlays.ts";
import "./image.ts";

const FOLDER = ["10 last.png", "2 next.png", "1 first.png", "notes.txt"];

openLineForTests();
beforeEach(() => {
  project.currentProject = "piece";
  replaceDrawingScope(makeScope());
  const listing = FOLDER.map((name) => `<a href="/scores/piece/images/plates/${encodeURIComponent(name)}">`);
  vi.stubGlobal("fetch", async () => new Response(listing.join("")));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

async function draw(cue: string): Promise<Element> {
  await openScore(
    `<rect data-velmora="${cue}" x="100" y="20" width="80" height="50" transform="rotate(5)"/><g/>`,
  );
  await vi.waitFor(() => expect(frame().querySelector("image")).not.toBeNull());
  return document.querySelector("rect")!;
}

const frame = () => document.querySelector<SVGGElement>("rect + .velmora-image")!;
/** Name of the picture in sight. */
const inSight = () =>
  [...frame().querySelectorAll("image.in-sight")]
    .map((picture) => decodeURIComponent(picture.getAttribute("href")!.split("/").at(-1)!))
    .join();

test("a picture hangs in its element's place, and its opacity follows a signal from the start", async () => {
  await draw("image(src:'the moon.png', opacity:follow(dot.t, 0.2, 1))");
  expect(inSight()).toBe("the moon.png");
  expect(frame().getAttribute("transform")).toBe("rotate(5)");
  expect(["x", "y", "width", "height"].map((side) => frame().firstElementChild!.getAttribute(side))).toEqual([
    "100",
    "20",
    "80",
    "50",
  ]);
  expect(frame().style.opacity).toBe("0.2");
  for (const position of [150, 0]) {
    play(position);
    set("dot.t", 1);
    expect(frame().style.opacity).toBe("1");
    set("dot.t", 0.5);
    expect(Number(frame().style.opacity)).toBeCloseTo(0.6);
  }
});

test("a folder's pictures pass once the playhead meets them, and begin anew when it comes from before them", async () => {
  await draw("image(path:plates, dur:2, loop:2)");
  const seen = async (count: number) => {
    const names: string[] = [];
    for (; count > 0; count--) {
      names.push(inSight().split(" ")[0]!);
      await vi.advanceTimersByTimeAsync(2000);
    }
    return names.join(" ");
  };
  expect(await seen(2)).toBe("1 1");
  play(150);
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  expect(await seen(8)).toBe("1 2 10 1 2 10 10 10");
  jump(50);
  expect(inSight()).toBe("1 first.png");
});

test("who comes later finds the picture that the others have come to", async () => {
  transport.duration = 100_000;
  await draw("image(path:plates, dur:2, loop:2)");
  jump(130);
  await vi.waitFor(() => expect(inSight()).toBe("2 next.png"));
  jump(500);
  await vi.waitFor(() => expect(inSight()).toBe("10 last.png"));
});

test("what the others say of their pictures holds, also before the playhead has looked for the first time", async () => {
  transport.duration = 100_000;
  const element = await draw("image(path:plates, dur:2, loop:2)");
  element.id = "plates";
  relocate({ x: 500, cause: "room clock" });
  const now = performance.now();
  handleSocketMessage(writeMessage("time_pong", { t0: now, serverNow: now }));
  const cues = [{ kind: "image", element: "plates", since: now, selectedIndex: 1, isOver: true }];
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues }));
  play(501);
  await vi.advanceTimersByTimeAsync(5000);
  expect(inSight()).toBe("2 next.png");
});

test("an index picks from the folder, also live", async () => {
  const element = await draw("image(path:plates, index:1)");
  expect(inSight()).toBe("2 next.png");
  updateCueElement(element, "image(path:plates, index:follow(fader.t))");
  for (const [value, name] of [
    [1, "10 last.png"],
    [0.4, "2 next.png"],
    [0, "1 first.png"],
  ] as const) {
    set("fader.t", value);
    await vi.waitFor(() => expect(inSight()).toBe(name));
  }
  updateCueElement(element, "osc(addr:/none)");
  expect(frame()).toBeNull();
});

test.each([
  ["the way back to the start", () => relocate({ x: 0, cause: "rewind" })],
  ["a stop cue", () => fireCue("stop()", { force: true })],
])("what a button brings is seen in its place until %s", async (_, end) => {
  await openScore(
    `<rect data-velmora="button(label:'Moon', trigger:image(src:moon.png))" width="90" height="40"/>`,
  );
  const button = document.querySelector<HTMLElement>(".velmora-cue-button")!;
  const isClear = () => button.classList.contains("is-seen-through");
  for (const type of ["pointerdown", "pointerup"])
    button.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  await vi.waitFor(() => expect(inSight()).toBe("moon.png"));
  expect(isClear()).toBe(false);
  frame().querySelector("image")!.dispatchEvent(new Event("load"));
  expect(isClear()).toBe(true);
  end();
  expect([frame(), isClear()]).toEqual([null, false]);
});
