/*
 * Drives whole control pads in a real page: a small score with one cue is opened, pointer events
 * are sent to its drawn handles, and the results are read from the screen, from the pad's captured
 * state, from the parameters and from the messages that went out. Opening the score only queues
 * the pad, so a frame has to run before it can be used. Messages of other devices are fed straight
 * into the socket handler. After a test the fingers are lifted and the cues ended, while a running
 * number gives the next pad a uid of its own.
 */
import { afterEach, expect, test, vi } from "vitest";
import { readNumber } from "../../control/paramBus.ts";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { assignCues } from "../../engine/scanCues.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { xyPads } from "../../presets/xyPads.ts";
import { endCueScope } from "../../state/cueScope.ts";
import "./controlXY.ts";

const told = openLineForTests();

/**
 * Both dots are drawn off the pad, so a handle seen on it was put there by the code. The moon has
 * a transform of its own, which must survive under the one that moves it.
 */
const DOTS = `<circle id="sun" cx="500" cy="5" r="6"/><circle id="moon" cx="520" cy="5" r="6" transform="scale(0.5)"/>`;
const KNOB = `<rect id="knob" x="0" y="0" width="4" height="4"/>`;
let pads = 0;

/** 200 by 80 units, at 100, 10. The score is shown at half its size. */
async function openPad(parameters: string, around = ["", ""]) {
  // Places outlive their pad under its uid, so a uid used twice would start where the earlier test
  // left it.
  const uid = `pad${pads++}`;
  const cue = `controlXY(uid:${uid}, launcher:false, ${parameters})`;
  const svg = await openScore(
    `${around[0]}<rect id="ground" data-velmora="${cue}" x="100" y="10" width="200" height="80"/>${DOTS}${KNOB}${around[1]}`,
  );
  // The cue only puts the pad on a waiting list. The layout pass of this frame builds it, and
  // before that `xyPads[uid]` is empty.
  await runFrame(performance.now());
  const element = (id: string) => svg.querySelector<SVGGraphicsElement>(`#${id}`)!;
  return { uid, element, pad: xyPads[uid]! };
}

function press(element: Element, type: string, clientX: number, clientY: number, pointerId = 1): void {
  element.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY, pointerId }));
}

/**
 * In whole pixels of the screen, so that places can be compared exactly whatever transforms lie
 * between.
 */
function middleOf(element: Element): [number, number] {
  const { x, y, width, height } = element.getBoundingClientRect();
  return [Math.round(x + width / 2), Math.round(y + height / 2)];
}

const said = (type: string) => told.filter((message) => message.type === type);
const hear = (fields: object) =>
  handleSocketMessage(JSON.stringify({ type: "pos_sync", kind: "xy", ...fields }));

afterEach(() => {
  // Some tests leave fingers 0 and 1 down. A handle still held would refuse the next finger.
  for (const id of [0, 1]) press(document.body, "pointerup", 0, 0, id);
  for (const element of document.querySelectorAll("[data-velmora]")) endCueScope(element);
});

test.each([
  ["a plain score", ["", ""]],
  ["a turned and enlarged group", [`<g transform="translate(300 20) rotate(30) scale(0.5 0.6)">`, "</g>"]],
])("in %s the handle is under its finger, and everybody hears where it rests", async (_, around) => {
  const { uid, element, pad } = await openPad("touchpt:[sun,moon]", around);
  // The index serves as pointer id: finger 0 holds the sun and finger 1 the moon, and both stay
  // down after the loop.
  for (const [index, id] of ["sun", "moon"].entries()) {
    const dot = element(id);
    press(dot, "pointerdown", ...middleOf(dot), index);
    const [x, y] = middleOf(element("ground"));
    // The last step ends at 4 * 3 = 12 px to the right and 2 * 3 = 6 px up, which is still within
    // the pad, so nothing is clamped.
    for (const step of [1, 2, 3]) press(dot, "pointermove", x + 4 * step, y - 2 * step, index);
    expect(middleOf(dot)).toEqual([x + 12, y - 6]);
  }
  // The score is zoomed under the hand.
  element("ground").closest("svg")!.style.width = "900px";
  element("ground").closest("svg")!.style.height = "90px";
  const [x, y] = middleOf(element("ground"));
  // The moon's finger is still down. Its place is worked out from the screen matrix of this
  // moment, so the new size needs no new press.
  press(element("moon"), "pointermove", x - 9, y + 5, 1);
  expect(middleOf(element("moon"))).toEqual([x - 9, y + 5]);

  const places = pad.captureState();
  // Messages may go out later than the move, and places on the way may be sent too. Only the last
  // message for a handle has to match.
  await vi.waitFor(() => {
    for (const [handleId, place] of Object.entries(places)) {
      const { x, y } = place;
      expect(
        said("pos_sync").findLast((message) => "handleId" in message && message.handleId === handleId),
      ).toMatchObject({ ...place, uid });
      expect(
        said("osc_value").findLast(
          (message) => "addr" in message && message.addr === `controlXY/${uid}/${handleId}`,
        ),
      ).toMatchObject({ args: [x, y], own: true });
      expect(readNumber(`${uid}.${handleId}.x`)).toBe(x);
    }
    // The parameter without a handle's name follows the moon, the handle that was moved last.
    expect(readNumber(`${uid}.y`)).toBe(places["moon"]!.y);
  });
});

test("a new pad takes its place from the room and says nothing, and what others move is not sent back", async () => {
  // Has to come before `openPad`, which counts `pads` up: the number is still that of the pad
  // about to be opened.
  handleSocketMessage(
    JSON.stringify({
      type: "pos_sync_snapshot",
      posSyncMap: { [`pad${pads}`]: { kind: "xy", handles: { sun: { x: 0.25, y: 1 } } } },
    }),
  );
  const { uid, element, pad } = await openPad("touchpt:[sun,moon], handle:knob");
  // The room knows nothing of the moon, so it starts in the middle. `p` is there because the pad
  // has a knob.
  expect(pad.captureState()).toEqual({ sun: { x: 0.25, y: 1, p: 0 }, moon: { x: 0.5, y: 0.5, p: 0 } });
  const { x, y } = element("ground").getBoundingClientRect();
  // The pad is 200 units wide, 100 px on the screen, so 0.25 lies 25 px from its left edge. A `y`
  // of 1 is the top edge.
  expect(middleOf(element("sun"))).toEqual([x + 25, y]);
  expect(readNumber(`${uid}.sun.x`)).toBe(0.25);
  expect(told).toEqual([]);

  hear({ uid, handleId: "sun", x: 0.75, y: 0, p: 0.5, isHeard: true });
  pad.applyPositions({ moon: { x: 0, y: 0 } });
  // A handle that the pad does not have is passed over without an error.
  hear({ uid, handleId: "nobody", x: 0, y: 0 });
  expect(pad.captureState()).toMatchObject({ sun: { x: 0.75, y: 0, p: 0.5 }, moon: { x: 0, y: 0 } });
  await vi.waitFor(() => expect(readNumber(`${uid}.moon.x`)).toBe(0));
  // The whole list is compared: the moon's new place goes out as a value only, not as a
  // `pos_sync`, and the sun's, which came from the room, not at all.
  expect(told).toMatchObject([{ type: "osc_value", addr: `controlXY/${uid}/moon`, args: [0, 0, 0] }]);
});

test("one knob drawn for all turns each handle for itself, as far as its stops", async () => {
  const { element, pad } = await openPad("touchpt:[sun,moon], handle:knob, hmode:limited, label:true");
  // There is one copy of the knob for each handle, in the order of `touchpt`, so the first is the
  // sun's.
  const [forSun] = document.querySelectorAll(".controlxy-rotation-handle");
  const [x, y] = middleOf(element("sun"));
  // Only the direction from the handle's middle counts. The finger is 30 px away, but the knob
  // stays on the rim: a radius of 6 units, shown as 3 px.
  press(forSun!, "pointerdown", x, y - 30);
  expect(pad.captureState()["sun"]!.p).toBeCloseTo(150 / 270, 2);
  // The knob lies on the rim, towards the finger.
  expect(middleOf(forSun!)).toEqual([x, y - 3]);
  press(forSun!, "pointermove", x + 30, y + 29);
  // The finger goes on round below the handle. The knob has to wait at its stop, with `p` at 1,
  // and not jump to the other end.
  press(forSun!, "pointermove", x + 2, y + 30);
  press(forSun!, "pointerup", x, y + 30);
  expect(pad.captureState()).toMatchObject({ sun: { p: 1 }, moon: { p: 0 } });
  expect(document.querySelector(".controlxy-label")!.textContent).toBe("0.50, 0.50, 1.00");
});

test("a finger takes a small handle beside which it comes down, and none that is far", async () => {
  const { element, pad } = await openPad("touchpt:[sun,moon]");
  // Both handles start in the middle. Were the moon left there, it would be as near to the finger
  // as the sun.
  pad.setPosition("moon", 0, 0);
  const [x, y] = middleOf(element("sun"));
  const ground = element("ground");
  // Goes to the ground and not to a dot, so it is the pad's own listener that looks for a handle
  // nearby.
  const tap = (clientX: number, clientY: number, pointerType: string) => {
    const place = { bubbles: true, clientX, clientY, pointerId: 1, pointerType };
    ground.dispatchEvent(new PointerEvent("pointerdown", place));
    ground.dispatchEvent(new PointerEvent("pointerup", place));
  };
  // 30 px is more than the 22 px that a finger reaches; the mouse at 15 px is near enough, but
  // gets no such help.
  tap(x + 30, y, "touch");
  tap(x + 15, y, "mouse");
  expect(pad.captureState()["sun"]).toEqual({ x: 0.5, y: 0.5 });
  tap(x + 15, y, "touch");
  // The handle jumps to the finger: 15 px of 100 is 0.15, added to 0.5.
  expect(pad.captureState()).toEqual({ sun: { x: 0.65, y: 0.5 }, moon: { x: 0, y: 0 } });
});

test("a tapped handle can be kept from what moves by itself", async () => {
  const { uid, element, pad } = await openPad("handle:sun");
  const dot = element("sun");
  press(dot, "pointerdown", ...middleOf(dot));
  press(dot, "pointerup", ...middleOf(dot));
  // The switch shows only once the time for a tap has run out with the handle let go, so it has to
  // be waited for.
  const button = await vi.waitFor(() => {
    const found = document.querySelector(".controlxy-mute-overlay");
    expect(found).not.toBeNull();
    return found!;
  });
  button.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect([button.textContent, dot.classList.contains("controlxy-handle--muted")]).toEqual(["M", true]);
  const { sun } = pad.captureState();
  // Neither a preset nor another screen may move a muted handle.
  pad.applyPositions({ sun: { x: 0, y: 0 } });
  hear({ uid, handleId: "sun", x: 1, y: 1 });
  expect(pad.captureState()).toEqual({ sun });
});

test("a pad ends with its cue, and is where it was when the cue is read anew", async () => {
  const { uid, element, pad } = await openPad("touchpt:sun, handle:knob");
  pad.setPosition("sun", 0.1, 0.2);
  endCueScope(element("ground"));
  expect([xyPads[uid], document.querySelectorAll(".controlxy-rotation-handle").length]).toEqual([
    undefined,
    0,
  ]);
  // Restoring may leave an empty attribute where there was none; both mean that the dot is where
  // it was drawn.
  expect(element("sun").getAttribute("transform") ?? "").toBe("");
  expect(["ground", "sun"].map((id) => element(id).classList.value)).toEqual(["", ""]);

  // The elements are the same but their scope is new, so the cue is not taken for one that has
  // begun already.
  await assignCues(document.querySelector("#score")!);
  await runFrame(performance.now());
  expect(xyPads[uid]!.captureState()).toEqual({ sun: { x: 0.1, y: 0.2, p: 0 } });
});
