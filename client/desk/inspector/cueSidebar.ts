import { reasonOf } from "../../core/askServer.ts";
import { withoutCopySuffix } from "../../parser/cueId.ts";
import { onReopening } from "../../projects/saved/reopenScore.ts";
import { rewriteCue } from "../../projects/saved/rewriteCue.ts";
import { onTakenUp } from "../../projects/saved/takeUpSave.ts";
import { sourceOf } from "../../score/drawingSource.ts";
import { kindOf, nameForPeople } from "../../score/drawnName.ts";
import { writtenCue } from "../../score/macros/writtenCue.ts";
import { extentSettled } from "../../sound/extents/extents.ts";
import { isOnTrial, isTried } from "../../state/cueEditor.ts";
import { onProject } from "../../state/followedProject.ts";
import { button, messageLine } from "../../ui/dialogCard.ts";
import type { PointerPlace } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { makePanel } from "../../ui/panel.ts";
import { checkCueText } from "./checks/checkCueText.ts";
import { checkOnElement } from "./checks/checkOnElement.ts";
import { plainQuotes } from "./checks/plainQuotes.ts";
import { frameElement } from "./choosing/frameElement.ts";
import { findByKey, type WrittenElement, writtenElementOf } from "./choosing/writtenElements.ts";
import { turnFrom } from "./faders/turnFrom.ts";
import { onUngrouped } from "./grouping/undoGroup.ts";
import { draftOf, keepDraft } from "./saving/drafts.ts";
import { editedNext, editNext } from "./saving/editNext.ts";
import { catchUp, saveCue, saveExtentLine } from "./saving/saveCue.ts";
import { shownDrawing } from "./shownDrawing.ts";
import { readCueHelp } from "./writing/cueHelp.ts";
import { makeCueTools } from "./writing/cueTools.ts";
import { templateExample } from "./writing/templateExample.ts";
import { tryCue } from "./writing/tryCue.ts";
import { withExtent } from "./writing/withExtent.ts";

/** Shows the cue text of a chosen element, tries it and saves it. */
interface Chosen {
  /** What stands on the screen for it: a save may bring another one in its place. */
  element: Element;
  readonly drawing: Element;
  /** The element in its file when the text was last taken from there; null when the file cannot be changed here. */
  written: WrittenElement | null;
}

/** Found again also in a drawing that has been opened anew since. */
interface SavedChange {
  readonly file: string;
  readonly key: string;
  readonly before: string;
  readonly after: string;
}

const GONE = "It is not in the drawing any more.";

let chosen: Chosen | null = null;
let isSaving = false;
/** The last one at the end. */
let saved: SavedChange[] = [];

const choices = element("div", {
  class: "cue-choices",
  role: "group",
  "aria-label": "Elements at this place",
});
const area = element("textarea", {
  class: "cue-text",
  rows: "5",
  "aria-label": "Cue text",
  placeholder: "osc(addr:bell)",
  spellcheck: "false",
  autocapitalize: "off",
  autocomplete: "off",
});
const complaints = element("ul", { class: "cue-complaints", "aria-live": "polite" });
const example = element("p", { class: "cue-example" });
const { line, say } = messageLine("dsl-inspector-message");
const tools = makeCueTools(
  {
    text: () => area.value,
    write(text) {
      area.value = text;
      noteTyped();
    },
    caret: () => area.selectionStart,
    host: () => chosen?.element ?? null,
    hostId: () => (chosen?.written?.isAmbiguous ? "" : (chosen?.written?.id ?? "")),
  },
  say,
);
const undoButton = button("Undo last save", () => void undo());
const applyButton = button("Try", () => void apply(), { title: "On this screen only" });
const saveButton = button("Save", () => void save(), { class: "button button--primary" });
const sidebar = makePanel(
  { id: "dsl-inspector", heading: "Cue editor" },
  choices,
  area,
  complaints,
  example,
  tools.row,
  line,
  element("div", { class: "cue-actions" }, undoButton, applyButton, saveButton),
);

/** The first is shown, and the others are offered. */
export function editCues(elements: readonly Element[], drawing: Element, index = 0): void {
  const shown = elements[index];
  if (!shown) return;
  choices.replaceChildren(
    ...elements.map((each, at) =>
      button(nameOf(each), () => editCues(elements, drawing, at), {
        "aria-pressed": String(at === index),
        class: at === index ? "button button--small active" : "button button--small",
      }),
    ),
  );
  choose({ element: shown, drawing, written: writtenElementOf(shown, drawing) });
  sidebar.open();
}

export const closeSidebar = sidebar.close;

/** Whoever has keys at hand writes on, and starts nothing else by them. On a tablet, a keyboard would cover the score. */
export function takeKeys(): void {
  if (!matchMedia("(pointer: coarse)").matches) area.focus({ preventScroll: true });
}

/** Puts a sidebar that is about to open where it does not cover what was pressed. */
export function turnSidebarFrom(place: PointerPlace): void {
  if (!sidebar.isOpen()) turnFrom(sidebar.panel, place);
}

function choose(next: Chosen): void {
  if (next.element !== chosen?.element) endTrial();
  chosen = next;
  const { written } = next;
  area.value = (written && draftOf(fileOf(next), written.key)) ?? written?.cue ?? writtenCue(next.element);
  if (!next.element.isConnected) say(GONE);
  else if (!written) say("This is a copy of something in another drawing. Change its cue there.");
  else say(hasDraft() ? "Not saved yet." : "");
  frameElement(next.element);
  refresh();
}

/** Ends a trial of whoever turns to something else with nothing left to save: the cue is again what all others have. */
function endTrial(): void {
  const { element: tried, written } = chosen ?? {};
  if (!tried?.isConnected || !isTried(tried) || !written || hasDraft()) return;
  void rewriteCue(tried, written.cue).catch((error) => console.error("[inspector] A trial goes on:", error));
}

function refresh(): void {
  // Saved or tried, it may be another kind of cue.
  const shown = choices.querySelector(".active");
  if (chosen && shown) shown.textContent = nameOf(chosen.element);
  const text = plainQuotes(area.value);
  const found = [...checkCueText(text), ...(chosen ? checkOnElement(text, chosen.element) : [])];
  complaints.replaceChildren(
    ...found.map(({ text, at, isFatal }) => {
      const show = button(text, () => pointAt(at), { class: "list-button" });
      return element("li", { class: isFatal ? "is-fatal" : "" }, show);
    }),
  );
  const member = templateExample(area.value);
  example.textContent = member && `An element of the group gets, for instance: ${member}`;
  tools.follow(area.value);
  const isReadable = chosen !== null && !found.some(({ isFatal }) => isFatal);
  const { written = null } = chosen ?? {};
  applyButton.disabled = isSaving || !isReadable;
  saveButton.disabled = isSaving || !isReadable || !written || !hasDraft();
  undoButton.disabled = isSaving;
  undoButton.hidden = saved.length === 0;
}

function pointAt(at: number): void {
  area.focus();
  area.setSelectionRange(at, at + 1);
}

async function apply(): Promise<void> {
  if (!chosen) return;
  const { element: tried } = chosen;
  const isWaiting = await tryCue(tried, typedText());
  frameElement(tried);
  const start = isWaiting ? "It waits for the playhead now, on" : "On";
  say(`${start} this screen only, until you save it.`);
}

async function save(): Promise<void> {
  const saving = chosen;
  const { written } = saving ?? {};
  // Between two drawings there is none that could follow.
  if (!saving?.element.isConnected || !written || saveButton.disabled) return;
  const text = typedText();
  if (!(await write(saving, written, text))) return;
  const { key, cue: after } = saving.written ?? written;
  saved = [...saved, { file: fileOf(saving), key, before: written.cue, after }];
  if (chosen === saving) say("Saved.", "good");
  refresh();
}

/** Puts back what the last save has changed, unless somebody has since. Whoever writes on another element stays there. */
async function undo(): Promise<void> {
  const last = saved.at(-1);
  if (!last) return;
  const drawing = shownDrawing();
  const edited = drawing && sourceOf(drawing)?.file === last.file && findByKey(drawing, last.key);
  const written = drawing && edited && writtenElementOf(edited, drawing);
  if (!written) {
    const isShown = sourceOf(drawing)?.file === last.file;
    const why = isShown ? "What you saved last is not in the drawing any more." : otherFile(last);
    say(why, "bad");
    return;
  }
  const undone: Chosen = { element: edited, drawing, written };
  const isStill = written.cue === last.after;
  isSaving = isStill;
  refresh();
  try {
    if (isStill) await store(undone, written, last.before);
  } catch (error) {
    say(`Not undone: ${reasonOf(error)}`, "bad");
    return;
  } finally {
    isSaving = false;
    refresh();
  }
  saved = saved.slice(0, -1);
  if (chosen?.element === edited) choose(undone);
  const name = nameOf(undone.element);
  if (isStill) say(`The last save is undone: ${name}.`, "good");
  else say(`Somebody has changed ${name} since you saved it, so it stays as it is.`, "bad");
  refresh();
}

const otherFile = ({ file }: SavedChange) => `The last save was in ${file}. Open it to undo that.`;

/** Answers whether the file has the text now. What could not be saved stays in the field. */
async function write(saving: Chosen, written: WrittenElement, text: string): Promise<boolean> {
  const { element: edited, drawing } = saving;
  isSaving = true;
  say("Saving…");
  refresh();
  try {
    await store(saving, written, text);
    if (chosen === saving) frameElement(saving.element);
    return true;
  } catch (error) {
    await catchUp(drawing).catch(() => {});
    const now = writtenElementOf(edited, drawing);
    // It may have been given its id in the file all the same.
    saving.written = now ?? written;
    if (now && now.cue !== written.cue) {
      say(`Somebody has changed this cue to “${now.cue}”. Save again to put yours in its place.`, "bad");
    } else say(`Not saved: ${reasonOf(error)} Your text is kept here.`, "bad");
    return false;
  } finally {
    isSaving = false;
    refresh();
  }
}

/** Throws when the file stays as it was. */
async function store(saving: Chosen, written: WrittenElement, text: string): Promise<void> {
  const { drawing } = saving;
  await saveCue(drawing, written, text);
  keepDraft(fileOf(saving), written.key, null);
  await catchUp(drawing).catch((error) =>
    console.warn("[inspector] The saved file could not be read:", error),
  );
  followElement(saving);
  const { element: edited } = saving;
  if (isOnTrial(edited) || withoutCopySuffix(writtenCue(edited)) !== text) await rewriteCue(edited, text);
  await saveExtentLine(drawing, written, edited).catch((error) =>
    console.warn("[inspector] The line of its extent could not be saved:", error),
  );
  saving.written = writtenElementOf(edited, drawing) ?? { ...written, cue: text };
}

function followElement(each: Chosen): void {
  const { element, drawing, written } = each;
  if (!element.isConnected && written) each.element = findByKey(drawing, written.key) ?? element;
}

/** A sound's extent has been dragged: its cue follows, and is saved unless something else of it waits to be. */
async function writeExtent(element: Element, extent: number | null): Promise<void> {
  const drawing = element.closest("#score, #pageSVG");
  if (!drawing) return;
  if (chosen?.element !== element) editCues([element], drawing);
  const text = withExtent(area.value, extent);
  if (text === null) {
    say("This sound has its cue from a group. Write its extent there.", "bad");
    return;
  }
  const hadDraft = hasDraft();
  area.value = text;
  noteTyped();
  if (!hadDraft) await save();
}

/** A file holds an attribute on one line. */
function typedText(): string {
  return onOneLine(plainQuotes(area.value));
}

function onOneLine(text: string): string {
  return text.replaceAll(/\s*[\r\n]\s*/g, " ").trim();
}

function hasDraft(): boolean {
  return chosen !== null && typedText() !== onOneLine(chosen.written?.cue ?? writtenCue(chosen.element));
}

function fileOf({ drawing }: Chosen): string {
  return sourceOf(drawing)?.file ?? "";
}

function nameOf(each: Element): string {
  const kind = /^\s*[\w:]+/.exec(writtenCue(each))?.[0];
  return [kind, nameForPeople(each) || kindOf(each)].filter(Boolean).join(" · ");
}

function noteTyped(): void {
  if (chosen?.written) keepDraft(fileOf(chosen), chosen.written.key, hasDraft() ? area.value : null);
  say(hasDraft() ? "Not saved yet." : "");
  refresh();
}

area.addEventListener("input", noteTyped);
area.addEventListener("selectionchange", () => tools.follow(area.value));
area.addEventListener("keydown", (event) => {
  if (event.key === "Escape") area.blur();
  if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) void save();
});
extentSettled.on(({ element: dragged, extent }) => void writeExtent(dragged, extent));
sidebar.onToggled(() => {
  if (sidebar.isOpen()) return;
  endTrial();
  chosen = null;
  frameElement(null);
});
// Whoever has taken it away need not be told. What they were writing stays.
onUngrouped(() => {
  if (chosen && !chosen.element.isConnected && !hasDraft()) sidebar.close();
});
onTakenUp(() => {
  if (!chosen || isSaving) return;
  followElement(chosen);
  const now = writtenElementOf(chosen.element, chosen.drawing);
  if (now?.cue === chosen.written?.cue) return;
  if (hasDraft() && !chosen.element.isConnected) say(GONE, "bad");
  else if (hasDraft()) say(`Somebody has changed this cue to “${now?.cue}”.`, "bad");
  else choose({ ...chosen, written: now });
});
// Another's save brings the drawing anew: what was being written goes on in it.
onReopening(() => {
  if (chosen?.written && !editedNext()) editNext(chosen.written.key);
});
readCueHelp().then(refresh, (error) => console.warn("[inspector] The help does not answer:", error));
onProject("another", () => {
  saved = [];
  sidebar.close();
});
