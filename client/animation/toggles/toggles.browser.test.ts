/*
 * Drives toggles along their whole path: a double-click changes and saves the state, an event on
 * the element carries it on, and the listener attached at registration tells the room. Messages
 * heard from the room go the other way and must not be sent again. So elements are registered
 * before anything is clicked or heard, and the tests compare `told`, what this page has sent, as
 * well as the resulting state.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { makeScope } from "../../core/scope.ts";
import { announce } from "../../core/windowEvents.ts";
import { identity } from "../../state/identity.ts";
import { project, replaceDrawingScope } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { registerForTests } from "../animationForTests.ts";
import { isOscEnabled } from "../animCfg.ts";
import "../arming/resetRoom.ts";
import { readToggle } from "./savedToggles.ts";
import { toggleByHand, toggleOf } from "./toggles.ts";

const told = openLineForTests();
const hear = (message: object) => handleSocketMessage(JSON.stringify(message));
const find = (id: string) => document.getElementById(id)!;

// Saved toggles would otherwise be restored by the next test's registrations. Cleo is third in the
// list of names, which makes her client number 3, and her colour is the one that claims carry.
beforeEach(() => {
  localStorage.clear();
  Object.assign(identity, { localClientName: "Cleo", localClientColor: "#0000aa" });
  project.velmoraPrefs = { playbackClientNames: ["Ada", "Ben", "Cleo"] };
  document.body.innerHTML = `<svg><g id="outer"><g id="wheel"/></g><g id="source"/><g id="far"/></svg>`;
  replaceDrawingScope(makeScope());
});
afterEach(() => replaceDrawingScope(null));

test("a double-click switches the animation's OSC on all pages, and on this one also after its cue has fired again", () => {
  // The wheel lies within this element, so its events bubble up to here too. The listener must
  // ignore them because their uid is another one; otherwise the room would hear of "outer" as
  // well.
  registerForTests(find("outer"), "rotate", { oscToggle: true });
  const wheel = registerForTests(find("wheel"), "rotate", { oscToggle: true });
  toggleByHand("wheel");
  expect(isOscEnabled(wheel.cfg)).toBe(true);
  // A new colour is kept for a toggle that this client has switched on, but sends nothing: three
  // clicks make exactly three messages.
  announce("velmora:client-color-changed", { color: "#00bb00" });
  toggleByHand("wheel");
  toggleByHand("wheel");
  // The new registration has a fresh cfg, which takes its OSC from the toggle remembered under the
  // same uid.
  const again = registerForTests(find("wheel"), "rotate", { oscToggle: true });
  expect(isOscEnabled(again.cfg)).toBe(true);
  expect(told).toMatchObject([true, false, true].map((oscEnabled) => ({ uid: "wheel", oscEnabled })));

  hear({ type: "osc_toggle_sync", uid: "wheel", oscEnabled: false });
  expect(isOscEnabled(again.cfg)).toBe(false);
  expect(told).toHaveLength(3);
});

test("a claimed state is told to the room once, by the page that has claimed it", () => {
  const onToggle = "osc(addr:/source/claim, state:$state)";
  registerForTests(find("source"), "rotate", { toggleStates: ["idle", "claimed"], onToggle });
  toggleByHand("source");
  // The room hears of the state first, and then the claim that `onToggle:` asks for goes out. The
  // array must match in length too, so a repeated claim would fail here.
  expect(told).toMatchObject([
    { type: "toggle_state_sync", uid: "source", stateIndex: 1, stateName: "claimed", color: "#0000aa" },
    { type: "toggle_claim", addr: "source/claim", uid: "source", state: 1, client: 3 },
  ]);
  // Without a colour in the message, the state's colour becomes null. Only a click runs
  // `onToggle:`, so the count stays at 2.
  hear({ type: "toggle_state_sync", uid: "source", stateIndex: 0 });
  expect([toggleOf("source"), told.length]).toMatchObject([{ stateIndex: 0, color: null, isOwn: false }, 2]);
});

test("what this browser remembers is in place from the start, and nobody is told", () => {
  // This entry names no project, so the current one adopts it when it is first read.
  localStorage.setItem("velmora.oscToggleState", `{"far": {"oscMode": true, "oscColor": "#aa0000"}}`);
  const { cfg } = registerForTests(find("far"), "rotate", { oscToggle: true });
  expect([isOscEnabled(cfg), toggleOf("far").oscColor, told]).toEqual([true, "#aa0000", []]);
});

test("who comes late sees the states of the others, whatever its browser remembers", async () => {
  project.currentProject = "tide";
  // Saved and shown states differ in both directions: the room has the wheel in 1 and the other in
  // 0. A shown 0 must count as much as any other state.
  const remembered = { wheel: { stateIndex: 0 }, far: { stateIndex: 1, color: "#aa0000" } };
  localStorage.setItem("velmora.toggleStates", JSON.stringify(remembered));
  for (const id of ["wheel", "far"])
    registerForTests(find(id), "rotate", { toggleStates: ["free", "taken"] });
  await reachMoment("playable");
  const cues = [
    { kind: "toggle", uid: "wheel", since: 0, selectedIndex: 1, color: "#00bb00" },
    { kind: "toggle", uid: "far", since: 0, selectedIndex: 0, color: null },
  ];
  hear({ type: "standing_cues", project: "tide", cues });
  expect(["wheel", "far"].map(toggleOf)).toMatchObject([
    { stateIndex: 1, color: "#00bb00" },
    { stateIndex: 0, color: null },
  ]);
});

test("what is switched in one piece is not in the next, which has the same names", () => {
  // The project is set first, because saved entries are compared with its name. The toggles in
  // memory must be gone before registering, as they come before the saved ones. In "reef" the
  // entry saved for "tide" is passed over, and back in "tide" it is found again.
  const openFar = (name: string) => {
    project.currentProject = name;
    void reachMoment("another");
    return isOscEnabled(registerForTests(find("far"), "rotate", { oscToggle: true }).cfg);
  };
  openFar("tide");
  toggleByHand("far");
  expect([openFar("reef"), openFar("tide")]).toEqual([false, true]);
});

test("a reset on another page forgets what was switched, also for the next load", () => {
  const { cfg } = registerForTests(find("far"), "rotate", { oscToggle: true });
  registerForTests(find("source"), "rotate", { toggleStates: ["idle", "claimed"] });
  for (const uid of ["far", "source"]) toggleByHand(uid);
  hear({ type: "reset_all_states" });
  expect([isOscEnabled(cfg), toggleOf("far").oscMode, toggleOf("source").stateIndex]).toEqual([
    false,
    false,
    0,
  ]);
  // This reads the storage itself: clearing only the memory would let the claimed state return at
  // the next registration.
  expect(readToggle("source")).toBeNull();
});
