/*
 * Builds the live coding panel and joins its parts: sections for target, buffers, editor, chat,
 * monitor and output go into one panel, and key listeners lead to running, browsing cues and
 * choosing a target. Opening and closing run through the panel's own notice, which calls opened or
 * closed, so the toggle does no setup itself. The statements at the end run once on import, after
 * the panel exists.
 */
import { isDedicatedView } from "../../state/view.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { keyOf } from "../../ui/keyTable.ts";
import { makePanel } from "../../ui/panel.ts";
import { enterCueBrowse, exitCueBrowse } from "./browseCues.ts";
import { chatInput, chatLines } from "./chat.ts";
import { CONSOLE_KEYS, consoleKeys } from "./consoleKeys.ts";
import { clearOutput, endTyping, logTyping, output } from "./consoleLog.ts";
import { tellConsoleOpen } from "./consoleOpen.ts";
import { fetchScoreElements } from "./cueList.ts";
import { editor, getCurrentLineAt, peerEditor, shownEditor, write } from "./editors.ts";
import { fillAllAnims } from "./fillAllAnims.ts";
import { adjustFontSize, applyFontSize } from "./fontSize.ts";
import { monitor, startSignalMonitor, stopSignalMonitor } from "./monitors.ts";
import {
  loadBufferFromStorage,
  requestRemoteBuffers,
  saveBufferToStorage,
  sendBufferUpdate,
} from "./ownBuffer.ts";
import { tabBar } from "./peerBuffers.ts";
import { pickButton, stopPicking } from "./picking.ts";
import { keepAboveKeyboard, makeResizable } from "./resizing.ts";
import { executeAll, executeLine } from "./runLine.ts";
import { makeSections } from "./sections.ts";
import { resolveTarget, selectRemotely, suggestions, targetInfo, targetInput } from "./target.ts";

/** Runs the line of the cursor. In this console, performers type cues and run them on the score. */
const runLine = () => executeLine(getCurrentLineAt());
/**
 * The names are at once the labels of the buttons and the values of does in the key table, so a
 * button, its key hint and its shortcut reach the same function.
 */
const RUNS = { "run line": runLine, "run all": executeAll } as const;

const sections = makeSections({
  target: section(
    row(
      element("label", {}, "target ", targetInput),
      suggestions,
      pickButton,
      small("all anims", fillAllAnims, "Fill editor with all active animation DSL lines"),
    ),
    targetInfo,
  ),
  buffers: tabBar,
  editor: section(editor, peerEditor, row(runButton("run line"), runButton("run all"))),
  chat: section(chatLines, chatInput),
  monitor,
  output: section(
    row(element("span", { class: "livecode-heading" }, "output"), small("clear", clearOutput)),
    output,
  ),
});

/**
 * The tools read this constant only inside their arrow functions, which run on a click. Reading it
 * while makePanel is still being called would throw.
 */
const panel = makePanel(
  {
    id: "livecode-panel",
    heading: isDedicatedView() ? "live · all screens" : "live · this screen",
    class: "dark-panel",
    headClass: "livecode-header",
    tools: [
      tool("A−", "Decrease font size", () => adjustFontSize(panel.panel, -1)),
      tool("A+", "Increase font size", () => adjustFontSize(panel.panel, 1)),
      tool("⚙", "Panel Settings", () => {
        sections.settings.hidden = !sections.settings.hidden;
      }),
    ],
    keepsFocus: true,
    // Nothing would open it again.
    ...(isDedicatedView() && { ignoresEscape: true }),
  },
  sections.settings,
  sections.body,
);

export function toggleLiveConsole(): void {
  if (panel.isOpen()) panel.close();
  else panel.open();
}

function opened(): void {
  startSignalMonitor();
  void sections.load();
  applyFontSize(panel.panel);
  shownEditor().focus();
  // Another performer's text may be on view here. The own text then goes out by its other ways,
  // such as the timer after typing.
  if (!editor.hidden) sendBufferUpdate();
  requestRemoteBuffers();
}

/**
 * Ends what would go on without the panel: picking would still catch clicks on the score, and the
 * monitor's timer would still tick. The send timer is left alone, so text typed just before
 * closing still goes out.
 */
function closed(): void {
  saveBufferToStorage();
  exitCueBrowse();
  stopPicking();
  stopSignalMonitor();
}

/** Runs a line by its key wherever the focus is, before any field hears of it. */
function runByKey(event: KeyboardEvent): void {
  const does = meaningOf(event);
  // Browsing cues is left to editByKey, as it belongs to the editor. With the panel closed, the
  // keys keep their usual meaning for the page.
  if (!does || does === "browse cues" || !panel.isOpen()) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  RUNS[does]();
}

function editByKey(event: KeyboardEvent): void {
  // Both bounds are the start of the selection, so the range handed over is empty.
  if (event.key === "Tab") write("  ", editor.selectionStart, editor.selectionStart);
  else if (meaningOf(event) === "browse cues") enterCueBrowse();
  else return;
  // Without this, Tab would also move the focus out of the editor.
  event.preventDefault();
}

/** Command has its own use in a text. */
const meaningOf = (event: KeyboardEvent) => (event.metaKey ? undefined : consoleKeys.get(keyOf(event))?.does);

/** The page knows no elements: it has their names from the score's file. */
function aimFromAfar(): void {
  // Picking needs the score's elements on this page, so the button is switched off and says what
  // to use instead.
  Object.assign(pickButton, {
    disabled: true,
    textContent: "n/a",
    title: "Pick unavailable -- use the dropdown list",
  });
  targetInput.addEventListener("input", () => {
    const text = targetInput.value.trim();
    // An emptied field is no choice: nothing is selected or logged for it.
    if (!text) return;
    selectRemotely(text);
    logTyping(`target: ${text}`);
  });
  targetInput.addEventListener("change", endTyping);
  void fetchScoreElements();
}

function section(...content: Node[]): HTMLElement {
  return element("div", { class: "livecode-section" }, ...content);
}

function row(...content: Node[]): HTMLElement {
  return element("div", { class: "livecode-row" }, ...content);
}

function small(label: string, run: () => void, title = ""): HTMLButtonElement {
  return button(label, run, { class: "button button--small", title });
}

function tool(sign: string, title: string, run: () => void): HTMLButtonElement {
  // The sign alone, such as A− or ⚙, tells a screen reader little, so the title is its label too.
  return button(sign, run, { class: "icon-button", title, "aria-label": title });
}

/** The focus stays in the text, so that the next line can be typed. */
function runButton(label: keyof typeof RUNS): HTMLButtonElement {
  const made = small(label, RUNS[label]);
  // A command without a key gets an empty hint rather than an error.
  const key = CONSOLE_KEYS.find(({ does }) => does === label)?.key ?? "";
  made.append(element("kbd", {}, key.toLowerCase()));
  // The browser moves the focus on mousedown, not on click, so this is the event to stop. The
  // click still arrives and runs the line.
  made.addEventListener("mousedown", (event) => event.preventDefault());
  return made;
}

makeResizable(panel.panel);
keepAboveKeyboard(panel.panel);
// The first filling of the editor. Later, a project that opens loads its text only if it differs
// from the one the editor belongs to.
loadBufferFromStorage();
if (isDedicatedView()) aimFromAfar();
addEventListener("keydown", runByKey, { capture: true });
editor.addEventListener("keydown", editByKey);
targetInput.addEventListener("keydown", (event) => {
  if (event.key !== "Enter") return;
  event.preventDefault();
  resolveTarget(targetInput.value.trim());
});
panel.onToggled(() => {
  const isOpen = panel.isOpen();
  tellConsoleOpen(isOpen);
  if (isOpen) opened();
  else closed();
});
