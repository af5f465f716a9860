import { element } from "../../ui/element.ts";
import type { Annotation, NotePlacement, TextNote, TriggerNote } from "../annotations.ts";
import { inLetterUnits, inWorldUnits } from "../scoreLayer.ts";
import type { TriggerConfig } from "../triggers/triggerConfig.ts";

export type Note = TextNote | TriggerNote;

/** A note on the score, and not in a page. */
export type ScoreNote = Note & { readonly placement: NotePlacement };

/** Notes that were written in a page of the project belong there. */
export function isScoreNote(item: Annotation): item is ScoreNote {
  if (item.kind !== "text" && item.kind !== "trigger") return false;
  return item.placement?.space === "score" && item.anchor?.mode === "scroll";
}

const FONT_SIZE = 12;
const ICONS: Readonly<Partial<Record<TriggerConfig["type"], string>>> = {
  audioImpulse: "⚡",
  audioPool: "🎲",
};

/**
 * Shows a note: its text or what it plays, and along the score for how long it plays. Places and sizes are in world units,
 * so it needs drawing anew only when the note itself changes.
 */
export function makePinEl(note: ScoreNote): HTMLElement {
  const { trigger } = note;
  const pin = element("div", { class: "vlm-anno-pin", "data-id": note.id });
  const isAudioOnly = trigger?.visualMode === "audio";
  const text = isAudioOnly ? soundNameOf(trigger) : note.text;
  const label = element("div", { class: "vlm-anno-label", "data-annotation-id": note.id }, text);
  label.style.fontSize = inLetterUnits(isAudioOnly ? FONT_SIZE : (note.style?.fontSize ?? FONT_SIZE));
  if (trigger) {
    pin.classList.add("vlm-anno-pin--trigger");
    pin.append(...["start", "line", "handle"].map((part) => element("div", { class: `vlm-extent-${part}` })));
    if (isAudioOnly) label.classList.add("vlm-anno-label--audio");
    else label.append(element("span", { class: "vlm-anno-icon" }, ICONS[trigger.type] ?? "🔊"));
  }
  pin.append(label);
  positionAnnotation(pin, note.placement);
  return pin;
}

/** Puts a pin where its note is, or is about to be. */
export function positionAnnotation(pin: HTMLElement, { x, y, extent = 0 }: NotePlacement): void {
  pin.style.setProperty("--x", String(x));
  pin.style.setProperty("--y", String(y));
  // Never shorter than what is written: the style sheet sees to it.
  pin.style.setProperty("--extent", inWorldUnits(extent));
}

/** What is shown for a sound without a text: its name, or else its file's. */
function soundNameOf({ label, source }: TriggerConfig): string {
  const path = source?.path ?? "";
  return label || path.split("/").at(-1) || path;
}
