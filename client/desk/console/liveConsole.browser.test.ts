/*
 * Drives the whole console in a browser, from the keys and buttons of its panel to the messages of
 * the room. Messages of others are fed in as JSON, and what the page sends is read from one shared
 * list. Before each test, name, project, score, storage, text and log are set anew and the console
 * is opened; afterwards it is closed again.
 */
import { beforeEach, expect, test, vi } from "vitest";
import "../../cues/osc/oscCue.ts";
import "../../cues/rotate/rotate.ts";
import type { AnyMessage } from "../../../common/messages.ts";
import { oscMonitor } from "../../control/oscOutput.ts";
import { set } from "../../control/paramBus.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { identity } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { chatInput, chatLines } from "./chat.ts";
import { clearOutput, output } from "./consoleLog.ts";
import { editor, shownEditor } from "./editors.ts";
import { toggleLiveConsole } from "./liveConsole.ts";
import { tabBar } from "./peerBuffers.ts";

const said = openLineForTests();
const panel = document.getElementById("livecode-panel")!;
const hear = (message: AnyMessage) => handleSocketMessage(JSON.stringify(message));
/**
 * Takes the first button whose text begins with the name, and throws where there is none.
 */
const click = (name: string) =>
  [...panel.querySelectorAll("button")].find(({ textContent }) => textContent.startsWith(name))!.click();
const press = (key: string, on: HTMLElement, more: KeyboardEventInit = {}) =>
  on.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...more }));

/**
 * Setting a value fires no event by itself, so the one that typing would cause is sent after it.
 */
function type(text: string): void {
  editor.value = text;
  editor.dispatchEvent(new InputEvent("input"));
}

async function openProject(name: string): Promise<void> {
  project.currentProject = name;
  await reachMoment("opening");
}

beforeEach(async () => {
  Object.assign(identity, { localClientName: "Ada", localClientColor: "#cc3366" });
  await openProject("");
  await openScore(`<rect data-velmora="rotate(dur:2, uid:wheel)" width="40" height="40" />`);
  document.body.append(panel);
  localStorage.clear();
  editor.value = "";
  clearOutput();
  // Emptied before the console opens, so that the list begins with what the opening sends.
  said.length = 0;
  toggleLiveConsole();
  // Vitest calls a function returned from here after the test, and the second toggle closes the
  // console.
  return toggleLiveConsole;
});

/**
 * The contents of all buffer updates sent so far, oldest first.
 */
const shared = () =>
  said.flatMap((message) => (message.type === "livecode_buffer_update" ? message.content : []));

test("text is shared as the console opens, when typing rests, and again with a new connection", () => {
  expect(said.map((message) => message.type)).toEqual(["livecode_buffer_update", "livecode_buffer_request"]);
  vi.useFakeTimers();
  for (const text of ["o", "os", "osc()"]) type(text);
  // Three quick changes count as one: at 599 ms only the empty text of the opening has gone out,
  // and at 600 ms the last of the three follows.
  vi.advanceTimersByTime(599);
  expect(shared()).toEqual([""]);
  vi.advanceTimersByTime(1);
  // A text of 10,241 characters is not shared, however long typing rests.
  type("x".repeat(10_241));
  vi.advanceTimersByTime(600);
  vi.useRealTimers();
  expect(shared()).toEqual(["", "osc()"]);
  // Set without an input event, so that only the new connection can be what shares it.
  editor.value = "osc(addr:a)";
  hear({ type: "welcome", name: "guest", color: "#ffffff" });
  expect(shared().at(-1)).toBe("osc(addr:a)");
});

test("others' texts grow in tabs of their own, whatever they are called, and never touch one's own", () => {
  type("mine");
  const say = (clientName: string, content: string) =>
    hear({ type: "livecode_buffer_update", clientName, content, clientColor: "#339966" });
  // Ada is the performer's own name, and an update under it opens no tab. The other two names
  // would show if one were mixed up with the own text or read as markup.
  for (const name of ["local", "<b>", "Ada"]) say(name, "osc(");
  expect(Array.from(tabBar.children, (tab) => tab.textContent)).toEqual(["My Buffer", "local", "<b>"]);
  click("local");
  say("local", "osc(addr:b)");
  expect([shownEditor().value, shownEditor().readOnly, editor.value]).toEqual(["osc(addr:b)", true, "mine"]);
  // Runs the text that is shown, here that of the other performer.
  click("run all");
  expect(output.textContent).toContain("osc(addr:b)");
  hear({ type: "livecode_buffer_clear", clientName: "local" });
  // When the shown text is cleared, its tab goes and the own text comes back unchanged.
  expect([shownEditor(), editor.value, tabBar.childElementCount]).toEqual([editor, "mine", 2]);
});

test("after a broken line, nobody stands there who has left, and who has written on is read as it is now", () => {
  vi.useFakeTimers();
  const ada = { name: "Ada", color: "#cc3366", leader: false, oscSource: true, oscOutput: true };
  for (const clientName of ["Ben", "Eve", "Kim"])
    hear({ type: "livecode_buffer_update", clientName, content: "osc(addr:a)" });
  click("Ben");
  // While the connection holds, a list does not replace a text that an update has already brought.
  hear({ type: "livecode_buffer_list", buffers: { Ben: { content: "osc(addr:b)" } } });
  expect(shownEditor().value).toBe("osc(addr:a)");
  hear({ type: "welcome", name: "guest", color: "#ffffff" });
  hear({ type: "client_list", clients: ["Ada", "Ben", "Eve"].map((name) => ({ ...ada, name })) });
  // The same list counts after the new welcome, since Ben may have written on while the line was
  // broken.
  hear({ type: "livecode_buffer_list", buffers: { Ben: { content: "osc(addr:b)" } } });
  expect(shownEditor().value).toBe("osc(addr:b)");
  // Kim is missing from the client list and has lost her tab once these ten seconds are over. Eve
  // is in no buffer list but still present, so she keeps hers.
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  expect(Array.from(tabBar.children, (tab) => tab.textContent)).toEqual(["My Buffer", "Ben", "Eve"]);
  expect(shownEditor().value).toBe("osc(addr:b)");
});

// The second visit to each project shows that neither text has overwritten the other.
test("each project keeps its own text", async () => {
  await openProject("Tide");
  type("tide");
  await openProject("Ebb");
  expect(editor.value).toBe("");
  type("ebb");
  await openProject("Tide");
  expect(editor.value).toBe("tide");
  await openProject("Ebb");
  expect(editor.value).toBe("ebb");
});

test("Ctrl+Enter runs the line also from the chat, where Enter alone sends", () => {
  editor.value = "osc(addr:a)";
  chatInput.value = "<i>hello</i>";
  press("Enter", chatInput, { ctrlKey: true });
  // The chat still holds its words, so Ctrl+Enter has run the editor's line without sending them.
  expect([output.textContent, chatInput.value]).toEqual(["osc(addr:a)", "<i>hello</i>"]);
  press("Enter", chatInput);
  hear({ type: "livecode_chat", clientName: "Ben", text: "hi" });
  // The tags stand in the line as text, which shows that messages are not read as markup.
  expect(Array.from(chatLines.children, (line) => line.textContent)).toEqual(["Ada <i>hello</i>", "Ben hi"]);
  expect(said.at(-1)).toMatchObject({ type: "livecode_chat", text: "<i>hello</i>", clientName: "Ada" });
});

test("all animations in sight are written as lines that can be run, and that can be undone", () => {
  type("");
  editor.focus();
  // Inserted as the browser does it, because a value that is set directly could not be brought
  // back by undo.
  document.execCommand("insertText", false, "mine");
  click("all anims");
  expect(editor.value).toBe("wheel > rotate(dur:2, uid:wheel)");
  click("run all");
  expect(output.lastElementChild?.textContent).toBe("wheel > rotate(dur:2, uid:wheel)");
  // One undo brings back the whole earlier text, so the lines must have been written in a single
  // step.
  document.execCommand("undo");
  expect(editor.value).toBe("mine");
});

test("without a chat, nothing divides it from its neighbours, and the project remembers that", async () => {
  const ask = fetch;
  const saved: unknown[] = [];
  vi.stubGlobal("fetch", async (address: RequestInfo | URL, options?: RequestInit) => {
    // Requests for anything but the preferences still go to the real fetch.
    if (!String(address).includes("preferences")) return ask(address, options);
    if (options?.method === "POST") saved.push(JSON.parse(String(options.body)));
    return Response.json({ darkMode: true });
  });
  project.currentProject = "Tide";
  const bars = () =>
    Array.from(panel.querySelectorAll<HTMLElement>(".livecode-divider"), (bar) => bar.hidden);
  const chat = panel.querySelector<HTMLInputElement>("[name=chat]")!;
  chat.click();
  // The two dividers beside the chat go with it, while the third stays.
  expect(bars()).toEqual([true, true, false]);
  await vi.waitFor(() => expect(saved).toHaveLength(1));
  // The dark mode that was loaded is saved along with the switches, so a change here does not wipe
  // the project's other preferences.
  expect(saved[0]).toMatchObject({ darkMode: true, liveConsoleChat: false, liveConsoleEditor: true });
  chat.click();
  expect(bars()).toEqual([false, false, false]);
});

test("drawn narrower from the left, the panel keeps its right edge, and a least width", () => {
  // The right edge lies at 100 + 400 = 500 px. A pointer at 150 leaves a width of 350; one at 400
  // would leave 100, but the panel stops at 260.
  Object.assign(panel.style, { position: "fixed", left: "100px", top: "0", width: "400px", height: "300px" });
  const { right } = panel.getBoundingClientRect();
  const edge = panel.querySelector('[data-edge="w"]')!;
  const at = (clientX: number) => ({ clientX, clientY: 50, pointerId: 1, bubbles: true });
  edge.dispatchEvent(new PointerEvent("pointerdown", at(100)));
  for (const [x, width] of [
    [150, 350],
    [400, 260],
  ] as const) {
    edge.dispatchEvent(new PointerEvent("pointermove", at(x)));
    expect(panel.style.width).toBe(`${width}px`);
    expect(panel.getBoundingClientRect().right).toBe(right);
  }
  edge.dispatchEvent(new PointerEvent("pointerup", at(400)));
});

test("the monitor shows what goes out and what has fallen silent, and the values of signals", async () => {
  const rows = panel.querySelector(".livecode-monitor-rows")!;
  oscMonitor.clear();
  const entry = { type: "osc_rotate", args: [0.123456, 2, "up"] } as const;
  oscMonitor.set("/b", { ...entry, lastUpdated: Date.now() });
  // Silent for 3.5 seconds, which is long enough to be marked as stale. It is set after /b and yet
  // stands first, so the rows are sorted by address.
  oscMonitor.set("/a", { ...entry, lastUpdated: Date.now() - 3500 });
  await vi.waitFor(() => expect(rows.textContent).toBe("rot/a0.123  2  uprot/b0.123  2  up"));
  expect(Array.from(rows.children, (row) => row.className)).toEqual(["stale", ""]);
  set("orb1.angle", 0.123456);
  set("orb1.t", 2);
  click("signals");
  // Signals are shown with four decimals, outgoing values with three: 0.123456 becomes 0.1235 here
  // and 0.123 above.
  expect(rows.textContent).toContain("orb1.angle0.1235orb1.t2");
  const filter = panel.querySelector<HTMLInputElement>("[placeholder='filter...']")!;
  // No event follows, so the rows have to pick up the filter on their own, and upper or lower case
  // makes no difference.
  filter.value = "ANG";
  await vi.waitFor(() => expect(rows.textContent).toBe("orb1.angle0.1235"));
  click("osc");
  // Changing the view empties the filter; otherwise it would hide both of the osc rows.
  expect([filter.value, rows.childElementCount]).toEqual(["", 2]);
});

test("whoever presses Escape in the editor or the chat goes on writing there", () => {
  for (const field of [editor, chatInput]) {
    field.focus();
    press("Escape", field);
    // The focus has to stay in the field, although Escape closes other things on the page.
    expect(document.activeElement).toBe(field);
  }
});
