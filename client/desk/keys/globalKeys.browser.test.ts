/*
 * Sends synthetic keydown events through the page's real key handling and looks at what they
 * change: the transport, the shortcut popup, the calls that turn pages. A key counts as used when
 * its event comes back with the default prevented, so the events have to be cancelable. Transport,
 * modes and page state are set back before each test, while the popup and the registered key
 * contexts carry over from one test to the next.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { openScore } from "../../engine/scoreForTests.ts";
import { modes } from "../../state/modes.ts";
import { pageView } from "../../state/pageView.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { returnToScrollingScore, turnPage } from "../../transport/pages/returnToScore.ts";
import { registerKeyContext } from "../../ui/pageKeys.ts";
import { isPopupOpen } from "../../ui/popups.ts";
import { TOOLS } from "../actions/tools.ts";
import { TRANSPORT } from "../actions/transport.ts";
import { initKeyboardShortcuts, initKeysOfAllWindows, pressKeyOf } from "./globalKeys.ts";

// With spy, the real functions still run and their calls are recorded, until the pedal test gives
// them an empty answer instead.
vi.mock("../../transport/pages/returnToScore.ts", { spy: true });

beforeAll(async () => {
  await openScore("");
  // Has to be in the page before the shortcuts are set up: the list is filled at that moment, and
  // a missing popup is passed over silently.
  document.body.insertAdjacentHTML("beforeend", `<div id="keybindings-popup" class="popup hidden"></div>`);
  initKeyboardShortcuts();
  initKeysOfAllWindows();
});
beforeEach(() => {
  transport.isPlaying = false;
  modes.transportControlsDisabled = false;
  pageView.pageState = { mode: "scroll", current: null };
});

/** Answers whether somebody has used the key. */
const press = (key: string, more: KeyboardEventInit = {}, on: Element = document.body): boolean =>
  !on.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...more }));

const isListOpen = () => isPopupOpen("keybindings-popup");

test("Space plays and pauses, held down only once, and is left to a button that Tab has reached", () => {
  // The entries are evaluated from left to right, so isPlaying is read right after each press. The
  // repeated press counts as used but performs nothing, else it would stop the transport again.
  const presses = [press(" "), transport.isPlaying, press(" ", { repeat: true }), transport.isPlaying];
  expect(presses).toEqual([true, true, true, true]);
  press(" ");
  expect(transport.isPlaying).toBe(false);
  const button = document.body.appendChild(document.createElement("button"));
  button.focus();
  expect(press(" ", {}, button)).toBe(false);
  button.remove();
});

test("keys belong to fields, dialogs and tools in the hand first, and with Ctrl to the browser", () => {
  const tool = { id: "tool", isActive: () => true, handle: ({ key }: KeyboardEvent) => key === "h" };
  registerKeyContext(tool);
  // The page's own contexts have priority -1, so the tool gets h first and the list stays closed.
  expect([press("h"), isListOpen()]).toEqual([true, false]);
  registerKeyContext({ ...tool, isActive: () => false });
  for (const markup of [`<input type="checkbox" />`, `<div role="dialog"><button></button></div>`]) {
    document.body.insertAdjacentHTML("beforeend", markup);
    const field = document.body.lastElementChild!;
    // In the dialog the focus goes to the button inside, otherwise to the checkbox itself.
    (field.querySelector("button") ?? (field as HTMLElement)).focus();
    expect(press("h", {}, document.activeElement!)).toBe(false);
    field.remove();
  }
  expect([press("h", { ctrlKey: true }), press("H"), isListOpen()]).toEqual([false, false, false]);
  expect([press("h"), isListOpen(), press("Escape"), isListOpen()]).toEqual([true, true, true, false]);
});

test("on a locked device the transport rests, and the tools of authors leave their keys alone", () => {
  modes.transportControlsDisabled = true;
  // Space is used up without effect, since its action rests under the lock. The tools answer false
  // instead, which leaves their keys to whoever else wants them.
  expect([press(" "), transport.isPlaying, press("n"), pressKeyOf(TOOLS.notationEdit)]).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect([press("h"), isListOpen(), press("h")]).toEqual([true, true, true]);
});

test("a pedal turns pages, with Shift on this screen alone", () => {
  vi.mocked(turnPage).mockReturnValue();
  vi.mocked(returnToScrollingScore).mockReturnValue();
  pageView.pageState = { mode: "page", current: "a" };
  press("PageDown");
  press("PageDown", { shiftKey: true });
  press("PageUp", { shiftKey: true });
  // No event is passed, so shiftKey falls back to false, and local with it.
  pressKeyOf(TRANSPORT.previous);
  expect(vi.mocked(turnPage).mock.calls).toEqual([[{ local: false }], [{ local: true }]]);
  expect(vi.mocked(returnToScrollingScore).mock.calls).toEqual([[{ local: true }], [{ local: false }]]);
});

test("arrows are left to what has the focus, and a score's own script hears of them", () => {
  const heard = vi.fn();
  addEventListener("keydown", heard);
  const list = document.body.appendChild(document.createElement("button"));
  // Because of once, the button takes the first arrow and lets the second through: the playhead
  // must stay for the one and move for the other.
  list.addEventListener("keydown", (event) => event.preventDefault(), { once: true });
  const before = transport.playheadX;
  press("ArrowRight", {}, list);
  expect(transport.playheadX).toBe(before);
  press("ArrowRight", {}, list);
  expect(transport.playheadX).toBeGreaterThan(before);
  // The arrow that the page used arrives at the window too, so handling a key must not stop its
  // event.
  expect(heard).toHaveBeenCalledTimes(2);
  removeEventListener("keydown", heard);
  list.remove();
});

test("the list shows what the keys of the page and of its tools do, and nothing that has none", () => {
  // Key and text lie in neighbouring cells, so textContent joins them without a space. Keys with
  // the same text share a line: Ctrl+Z and Ctrl+Y become Ctrl+Z / Y.
  const lines = [...document.querySelectorAll("#keybindings-popup tr")].map(({ textContent }) => textContent);
  expect(lines).toEqual(
    expect.arrayContaining([
      "PgDnNext mark / turn page (pedal; Shift: just me)",
      "← →Seek back / forward",
      "+ −Speed up / down",
      "D E VDraw / eraser / select (while drawing)",
      "Ctrl+Z / YUndo / redo",
      "Ctrl+JCue browser in live console",
    ]),
  );
  expect(lines.join()).not.toContain("Notation create");
});

test("presets open by Alt and Shift also while somebody writes, where Alt makes another letter", async () => {
  const field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
  const held = { altKey: true, shiftKey: true };
  const isOpen = () => document.querySelector("#controlxy-preset-panel.controlxy-panel-visible") !== null;
  // No action is found for ∏, so KeyP without its Key gives the p of Alt+Shift+p. X leads to no
  // action by either way, and its event stays with the field.
  expect([
    press("∏", { ...held, code: "KeyP" }, field),
    press("X", { ...held, code: "KeyX" }, field),
  ]).toEqual([true, false]);
  // The action is started without being awaited, so the panel can appear after the key has been
  // answered.
  await vi.waitFor(() => expect(isOpen()).toBe(true));
  field.remove();
});
