/*
 * Locks and unlocks a real page by touches, clicks and history steps, and checks what the lock
 * shows, plays and remembers. The markup and the stored isolation are laid down once, before the
 * lock is set up, and the tests share them. After each test a double click opens the screen again,
 * but the isolation lasts until a test ends it, so the order of the tests matters.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { isTransportIsolated } from "../../core/room.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { identity } from "../../state/identity.ts";
import { modes } from "../../state/modes.ts";
import { holdPreferences } from "../../state/preferences.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { isPopupOpen } from "../../ui/popups.ts";
import { wireActionButtons } from "../actions/actionButton.ts";
import { SESSION } from "../actions/session.ts";
import { initScreenLock, pressLockButton } from "./lockButton.ts";
import { isScreenLocked, lockScreen } from "./screenLock.ts";

const find = (id: string) => document.getElementById(id)!;

beforeAll(() => {
  document.body.innerHTML = `<button id="screen-lock-button"></button>
    <div id="lock-options-popup" class="popup hidden">
      <button id="lock-transport-btn"></button><button id="isolate-transport-btn"></button>
      <button id="lock-screen-btn"></button>
    </div>
    <div id="screen-lock-overlay" class="hidden">
      <h2 id="lock-project-title"></h2><p id="lock-project-author"></p><p id="lock-client-name"></p>
      <button id="unlock-audio-btn" class="lock-btn"><span></span></button>
      <button id="unlock-screen-btn" class="lock-btn"></button>
    </div>`;
  // Has to be stored before initScreenLock, which reads it once. The test of the one button starts
  // from this isolation.
  localStorage.setItem("velmora.transportIsolated", "1");
  initScreenLock();
  wireActionButtons([SESSION.lock]);
});
beforeEach(() => {
  // The tone is refused unless the audio runs, and a browser may hold audio back until somebody
  // touches the page.
  vi.spyOn(sharedAudioCtx, "state", "get").mockReturnValue("running");
  // Vitest runs the returned function after the test. The double click opens the lock directly,
  // whatever touches came before.
  return () => {
    find("unlock-screen-btn").dispatchEvent(new MouseEvent("dblclick"));
    vi.restoreAllMocks();
  };
});

/** A touch of so many fingers on the way out of the lock, that ends at `at` ms. */
function touch(at: number, { fingers = 1, travel = 0 } = {}): void {
  const target = find("unlock-screen-btn");
  const say = (type: string, clientX: number, count: number) => {
    const touches = Array.from(
      { length: count },
      (_, identifier) => new Touch({ identifier, target, clientX, clientY: 0 }),
    );
    const event = new TouchEvent(type, { touches, bubbles: true, cancelable: true });
    // The browser sets timeStamp itself and it cannot be assigned, so a property on the event
    // covers it. The tap pair measures by this value.
    Object.defineProperty(event, "timeStamp", { value: at });
    target.dispatchEvent(event);
  };
  // Fingers land one by one, as on a real screen. A second touchstart with two touches ends the
  // tap, and the touchends that follow make the pair forget what it had.
  for (let count = 1; count <= fingers; count++) say("touchstart", 0, count);
  if (travel) say("touchmove", travel, fingers);
  for (let count = fingers - 1; count >= 0; count--) say("touchend", 0, count);
}

// The limit is 399 ms: 1000 to 1399 opens, 1000 to 1400 does not. The late tap begins a new pair,
// so 1700, 300 ms after it, opens. A gap of 20 ms is too short for a second tap.
test.each([
  ["two taps", () => [touch(1000), touch(1399)], false],
  ["two slow taps", () => [touch(1000), touch(1400)], true],
  ["a tap after a slow one", () => [touch(1000), touch(1400), touch(1700)], false],
  ["a drop that bounces", () => [touch(1000), touch(1020)], true],
  ["a palm", () => [touch(1000, { fingers: 2 }), touch(1200, { fingers: 2 })], true],
  ["a sleeve", () => [touch(1000, { travel: 60 }), touch(1200, { travel: 60 })], true],
  ["a single click", () => find("unlock-screen-btn").click(), true],
])("%s on a locked screen", (_, act, staysLocked) => {
  lockScreen();
  // Two fingers make the pair forget a tap left by the case before, since the cases share one pair
  // and their times start at 1000 again.
  touch(0, { fingers: 2 });
  act();
  expect([isScreenLocked(), find("screen-lock-overlay").matches(":not(.hidden)")]).toEqual([
    staysLocked,
    staysLocked,
  ]);
});

test("a key and a swipe back leave a locked screen as it is", async () => {
  const left = vi.fn();
  const steps = vi.spyOn(history, "go");
  addEventListener("popstate", left);
  find("screen-lock-button").focus();
  lockScreen();
  find("unlock-audio-btn").focus();
  // Neither the button focused before the lock nor one on the overlay keeps the focus, so a key
  // has nothing to press.
  expect(document.activeElement).toBe(document.body);

  // Marks the entry of the locked screen, so that its return can be told from the entry below.
  history.replaceState("locked", "");
  history.back();
  await vi.waitFor(() => expect(steps).toHaveBeenCalledWith(1));
  await vi.waitFor(() => expect(history.state).toBe("locked"));
  // The page's own steps back and forward stay hidden from other popstate listeners, which could
  // otherwise turn pages under the lock.
  expect(left).not.toHaveBeenCalled();
  removeEventListener("popstate", left);
});

test("a locked screen says whose it is, and plays a tone every three minutes", () => {
  // Comes before the lock, so that the interval of the tone is made with the fake timer.
  vi.useFakeTimers();
  const tones = vi.spyOn(AudioScheduledSourceNode.prototype, "start");
  Object.assign(identity, { localClientName: "Oboe" });
  project.velmoraPrefs = { projectTitle: "<b>Tide" };
  lockScreen();
  // Locking again must not start a second interval. One tone at once and two in 360,000 ms, at
  // 180,000 each, make three.
  lockScreen();
  vi.advanceTimersByTime(360_000);
  expect(tones).toHaveBeenCalledTimes(3);
  // The tag in the title appears as plain text, so the title was not read as HTML.
  expect(find("screen-lock-overlay").textContent.trim()).toMatch(/^<b>Tide\s*Role: Oboe\s*Unlock Audio$/);
  find("unlock-screen-btn").dispatchEvent(new MouseEvent("dblclick"));
  vi.advanceTimersByTime(360_000);
  expect(tones).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});

test("a project can ask for a touch as it opens; its other settings lock nobody out later", async () => {
  // Unlocks after reading the state, so the next call starts from an open screen and shows its own
  // effect.
  const require = () => {
    holdPreferences({ requireAudioUnlock: true });
    const wasLocked = isScreenLocked();
    find("unlock-screen-btn").dispatchEvent(new MouseEvent("dblclick"));
    return wasLocked;
  };
  expect([require(), require()]).toEqual([true, false]);
  // A new opening lets the setting lock once more, after the second call had left the screen open.
  await reachMoment("opening");
  expect(require()).toBe(true);
});

test("one button ends what is locked, else asks what to lock; the isolation outlasts a reload", () => {
  const kept = () => localStorage.getItem("velmora.transportIsolated");
  expect(isTransportIsolated()).toBe(true);
  pressLockButton();
  // Ending the isolation removes the stored value instead of writing a 0, and the popup stays
  // closed.
  expect([isTransportIsolated(), kept(), isPopupOpen("lock-options-popup")]).toEqual([false, null, false]);
  pressLockButton();
  expect(isPopupOpen("lock-options-popup")).toBe(true);
  find("lock-transport-btn").click();
  expect([modes.transportControlsDisabled, isPopupOpen("lock-options-popup")]).toEqual([true, false]);
  pressLockButton();
  expect(modes.transportControlsDisabled).toBe(false);
  pressLockButton();
  find("isolate-transport-btn").click();
  expect([isTransportIsolated(), kept(), find("screen-lock-button").className]).toEqual([
    true,
    "1",
    "transport-isolated",
  ]);
});

test("the choices have their full width, however often the button is pressed", () => {
  const style = document.createElement("style");
  // Puts the button at the right edge, where a popup measured from its old place would be squeezed
  // and come out narrower the second time.
  style.textContent =
    ".hidden { display: none } .popup { position: fixed } #screen-lock-button { float: right }";
  document.head.append(style);
  const popup = find("lock-options-popup");
  // While the transport is isolated, a press would end that instead of opening the popup, and the
  // widths would be out of step.
  if (isTransportIsolated()) pressLockButton();
  find("lock-screen-btn").textContent = "Lock this screen until a double tap";
  const widths = Array.from({ length: 4 }, () => {
    pressLockButton();
    return popup.offsetWidth;
  });
  expect(widths).toEqual([widths[0], 0, widths[0], 0]);
  // Without this, four zeros would pass as well.
  expect(widths[0]).toBeGreaterThan(0);
  style.remove();
});
