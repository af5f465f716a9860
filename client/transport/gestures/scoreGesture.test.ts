import { expect, test } from "vitest";
import { type Allowed, makeScoreGesture, type Press, type ScoreIntent } from "./scoreGesture.ts";

const ALL: Allowed = { tap: true, seek: true, pinch: true, middlePan: true, fingerPan: false };
const LOCKED: Allowed = { ...ALL, tap: false, seek: false, pinch: false };

/**
 * Plays what was recorded of a hand, 10 ms a step: "finger 1 at 300,400" presses, "1 to 290,400" moves,
 * "1 up" and "1 lost" end, "wait 200" rests, "lock" takes the transport away. Places are along,across.
 */
function play(recording: string, allowed = ALL): string {
  let now = 0;
  let rules = allowed;
  const gesture = makeScoreGesture(() => rules);
  const places = new Map<number, { along: number; across: number }>();
  const does: Readonly<Record<string, (pointer: Press) => ScoreIntent[]>> = {
    at: gesture.press,
    to: gesture.move,
    up: gesture.lift,
    lost: gesture.cancel,
  };
  const seen: string[] = [];
  for (const step of recording.split("; ")) {
    now += 10;
    const [, hand = "", id = "", action = "", place] = /^([a-z-]*) ?(\d*) ?(\w*) ?(.*)$/.exec(step) ?? [];
    if (hand === "wait") now += Number(id);
    if (hand === "lock") rules = LOCKED;
    if (!action) continue;
    const [along = 0, across = 0] = (place ?? "").split(",").map(Number);
    if (place) places.set(Number(id), { along, across });
    const pointer = { id: Number(id), at: now, ...places.get(Number(id))!, ...HANDS[hand]! };
    seen.push(...does[action]!(pointer).map(describe));
  }
  return seen.join(", ");
}

const HANDS: Readonly<Record<string, Pick<Press, "kind" | "button" | "isTaken" | "isBrake">>> = {
  finger: { kind: "touch", button: "primary", isTaken: false, isBrake: false },
  brake: { kind: "touch", button: "primary", isTaken: false, isBrake: true },
  "finger-on-marker": { kind: "touch", button: "primary", isTaken: true, isBrake: false },
  pen: { kind: "pen", button: "primary", isTaken: false, isBrake: false },
  mouse: { kind: "mouse", button: "primary", isTaken: false, isBrake: false },
  middle: { kind: "mouse", button: "middle", isTaken: false, isBrake: false },
  right: { kind: "mouse", button: "other", isTaken: false, isBrake: false },
};

function describe(intent: ScoreIntent): string {
  if ("travel" in intent) return `${intent.type} ${intent.travel}`;
  if ("speed" in intent) return `${intent.type} ${Math.round(intent.speed)}`;
  if ("fingers" in intent) return `${intent.type} ${intent.fingers.map(({ across }) => across).join("-")}`;
  return intent.type;
}

test.each([
  [
    "the score follows from the press on",
    "finger 1 at 300,400; 1 to 290,400; 1 to 289,400; 1 to 200,400",
    "grab -11, scrub -100",
  ],
  [
    "it is thrown as fast as the finger moved",
    "finger 1 at 300,0; 1 to 280,0; 1 to 260,0; 1 to 240,0; 1 up",
    "grab -20, scrub -40, scrub -60, throw -2000",
  ],
  [
    "a finger that came to rest throws nothing",
    "pen 1 at 300,0; 1 to 200,0; wait 100; 1 up",
    "grab -100, throw 0",
  ],
  ["a mouse that strays across has let go", "mouse 1 at 0,0; 1 to 5,11; 1 to 90,11; 1 up", ""],
  ["a finger that strays may turn", "finger 1 at 0,0; 1 to 5,11; 1 to 40,11; 1 up", "grab 40, throw 2000"],
  [
    "what has its own use for a finger keeps it",
    "finger-on-marker 1 at 0,0; 1 to 90,0; 1 up; finger 2 at 0,0; 2 to 20,0",
    "grab 20",
  ],
  ["the right button does nothing", "right 1 at 0,0; 1 to 90,0; 1 up; mouse 1 at 0,0; 1 to 20,0", "grab 20"],
  [
    "a lost finger drops the score",
    "finger 1 at 0,0; 1 to 20,0; 1 lost; finger 2 at 0,0; 2 to 20,0",
    "grab 20, drop, grab 20",
  ],
  [
    "a lock takes the score out of the hand",
    "mouse 1 at 0,0; 1 to 20,0; lock; 1 to 30,0; 1 up",
    "grab 20, drop",
  ],
])("dragging: %s", (_, recording, intents) => {
  expect(play(recording)).toBe(intents);
});

test.each([
  [
    "a second finger ends the scrub and pinches",
    "finger 1 at 0,100; 1 to 50,100; finger 2 at 0,300; 2 to 0,400; 1 to 0,50",
    "grab 50, throw 0, pinch start 100-300, pinch 100-400, pinch 50-400",
  ],
  [
    "the finger that is left over moves nothing",
    "finger 1 at 0,1; finger 2 at 0,9; 1 up; 2 to 90,9; 2 up; finger 3 at 0,0; 3 to 20,0",
    "pinch start 1-9, pinch end, grab 20",
  ],
  [
    "three fingers rest, and the two that stay go on",
    "finger 1 at 0,1; finger 2 at 0,9; finger 3 at 0,5; 3 to 0,6; 1 up; 2 to 0,8",
    "pinch start 1-9, pinch start 9-6, pinch 8-6",
  ],
  [
    "a marker under the first finger does not matter",
    "finger-on-marker 1 at 0,1; finger 2 at 0,9",
    "pinch start 1-9",
  ],
])("two fingers: %s", (_, recording, intents) => {
  expect(play(recording)).toBe(intents);
});

test("a locked transport leaves the middle button alone", () => {
  expect(
    play(
      "finger 1 at 0,1; 1 to 50,1; finger 2 at 0,9; 2 to 50,9; 1 up; 2 up; middle 1 at 0,5; 1 to 0,25",
      LOCKED,
    ),
  ).toBe("pan start, pan 20");
});

test("one finger pans across where that is wanted, from where it was understood", () => {
  const allowed = { ...ALL, fingerPan: true };
  expect(play("finger 1 at 0,0; 1 to 5,11; 1 to 80,31; 1 up; finger 2 at 0,0; 2 to 30,5", allowed)).toBe(
    "pan start, pan 20, grab 30",
  );
});

test.each([
  ["finger 1 at 0,0; 1 to 5,5; 1 up", "tap"],
  ["pen 1 at 0,0; 1 up", "tap"],
  ["mouse 1 at 0,0; 1 up", ""],
  ["brake 1 at 0,0; 1 up", ""],
  ["finger 1 at 0,0; wait 300; 1 up", ""],
  ["finger 1 at 0,0; 1 to 5,11; 1 up", ""],
])("%s: %s", (recording, intents) => {
  expect(play(recording)).toBe(intents);
});
