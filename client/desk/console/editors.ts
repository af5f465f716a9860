import { makeListeners } from "../../core/listeners.ts";
import { element } from "../../ui/element.ts";
import { expressionAt, inOneLine, readLine } from "./expressions.ts";

const FIELD = { autocapitalize: "off", autocomplete: "off", spellcheck: "false" };

/** The performer's own text. Nothing that others write ever stands in it. */
export const editor = element("textarea", {
  ...FIELD,
  class: "livecode-editor",
  "aria-label": "My Buffer",
  placeholder: "type DSL here...  e.g. rotate(dur:2, loop:0)",
});

/** The text of another performer, in the place of one's own. */
export const peerEditor = element("textarea", {
  ...FIELD,
  class: "livecode-editor livecode-readonly",
  "aria-label": "Buffer of another performer",
  readonly: true,
  hidden: true,
});

const typing = makeListeners("[console] What was typed is not shared:");
const returns = makeListeners("[console] Own text:");
let isWriting = false;

/** Called as the performer types, and not for what the page writes. */
export const onTyped = typing.add;

/** Called when the own text comes back in place of another's. */
export const onOwnText = returns.add;

/** The one that can be seen, and run. */
export const shownEditor = (): HTMLTextAreaElement => (editor.hidden ? peerEditor : editor);

export function showOwnText(): void {
  if (!editor.hidden) return;
  peerEditor.hidden = true;
  editor.hidden = false;
  returns.tell();
}

export function showPeerText(text: string): void {
  peerEditor.value = text;
  editor.hidden = true;
  peerEditor.hidden = false;
}

export function getCurrentLineAt(position = shownEditor().selectionStart): string {
  return expressionAt(shownEditor().value, position);
}

/** Writes in place of what stands between two positions, and leaves the cursor behind it. It can be undone. */
export function write(text: string, from = editor.selectionStart, to = editor.selectionEnd): void {
  showOwnText();
  editor.focus();
  editor.setSelectionRange(from, to);
  isWriting = true;
  // Nothing else keeps what the browser can undo.
  const isWritten = document.execCommand("insertText", false, text);
  isWriting = false;
  if (!isWritten) editor.setRangeText(text, from, to, "end");
}

export function insertCueAtCursor(cueText: string): void {
  const text = inOneLine(cueText);
  if (text) write(text);
}

/** Points the line of the cursor to an element. With the element's cue, that takes the line's place. */
export function insertTargetPrefix(label: string, cueText = ""): void {
  const { value, selectionStart } = editor;
  const from = value.slice(0, selectionStart).lastIndexOf("\n") + 1;
  const end = value.indexOf("\n", selectionStart);
  const to = end < 0 ? value.length : end;
  const line = value.slice(from, to);
  write(`${label} > ${cueText || withoutTarget(line)}`, from, to);
}

function withoutTarget(line: string): string {
  const read = readLine(line);
  // One with nothing behind it is no target yet.
  return read?.target ? read.expression : line.trim().replace(/^[^(>]+>\s*/, "");
}

editor.addEventListener("input", () => {
  if (!isWriting) typing.tell();
});
