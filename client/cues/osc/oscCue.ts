import { sendOSC } from "../../control/oscOutput.ts";
import { isBy } from "../../core/happening.ts";
import { emitCueComplete } from "../../engine/cueCompletion.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { holdNote, keepNote, noteEnded } from "../../engine/heldNotes.ts";
import type { CueOf, OscValue } from "../../parser/ast.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { inWords } from "../../score/drawnName.ts";
import { scoreWindowFor } from "../../score/scoreWindow.ts";
import { type Box, sampleLook, type VisualSample } from "../../score/visualSample.ts";
import { evaluate, oscArguments } from "./oscArguments.ts";

const DEFAULT_FLASH_SECONDS = 0.35;

/** The gate of a note that begins and ends with one message. Only behind a `root` does it have to be said. */
const ENDS_BY_ITSELF = 2;

/**
 * Turns a drawn element into one OSC event: what is seen at this moment is what is sent. Every page sends what the
 * playhead fires, and one of them is heard; a click happens on one page alone, which is heard in any case.
 */
function handleOscCue(cue: CueOf<"cueOsc"> | null, element: Element | null): void {
  if (!cue) {
    console.warn("[handleOscCue] Missing ast");
    return;
  }
  const written = new Map(cue.args.map(({ type, value }) => [type, value]));
  const addr = textOf(written.get("addr"));
  if (!addr) {
    console.error("[osc] addr missing", element ? inWords(element) : "");
    return;
  }
  const seen = element ? lookAt(element) : UNSEEN;
  if (!seen) return;
  const base = oscArguments(cue.args, seen.sample, seen.pixelArea, Math.random);
  const seconds = evaluate(written.get("dur"), Math.random) ?? 0;
  const gate = evaluate(written.get("gate"), Math.random);
  const own = isBy("hand");
  const sendNote = (last: number[]) =>
    sendOSC(
      { type: "osc_value", addr, args: [...base, ...last], timestamp: Date.now(), own },
      { immediate: true },
    );

  if (gate !== undefined) {
    sendNote([gate === 0 ? 0 : 1]);
    // The first three say its pitch.
    const name = [addr, ...base.slice(0, 3)].join(" ");
    if (gate === 0) noteEnded(name);
    else keepNote(name, () => sendNote([0]));
  } else if (seconds > 0) {
    sendNote([1]);
    holdNote(seconds, () => sendNote([0]));
  } else {
    // A last number that stands alone would be taken for the gate.
    const hasRoot = evaluate(written.get("root"), Math.random) !== undefined;
    sendNote(hasRoot ? [ENDS_BY_ITSELF] : []);
  }
  emitCueComplete(addr, "osc");
  if (element) flash(element, numberOf(written.get("flash")), numberOf(written.get("flashdur")));
}

interface Seen {
  readonly sample: VisualSample;
  /** On screen, in square px. */
  readonly pixelArea: number;
}

/** The look of a cue that somebody types, or that another brings: whatever it does not say itself lies in the middle. */
const UNSEEN: Seen = {
  sample: {
    x: 0.5,
    y: 0.5,
    width: 0.5,
    height: 0.5,
    area: 0.5,
    aspect: 0.5,
    size: 0.5,
    scale: 0.5,
    rotation: 0.5,
    opacity: 0.5,
    fill: 0.5,
  },
  pixelArea: 1254.5,
};

/** Null for what has no place on the screen. */
function lookAt(element: Element): Seen | null {
  const frame = frameOf(element);
  const box = element.getBoundingClientRect();
  if (!frame || (box.width === 0 && box.height === 0)) return null;
  const style = getComputedStyle(element);
  const transform = element.getAttribute("transform") ?? "";
  const look = { box, transform, opacity: Number.parseFloat(style.opacity), fill: style.fill };
  return { sample: sampleLook(look, frame), pixelArea: box.width * box.height };
}

/** The nearest marked group, else the score's window: positions and sizes are shares of it. */
function frameOf(element: Element): Box | null {
  const marked = element.parentElement?.closest('[data-osc-frame], [id*="osc_frame"]');
  const boxes = [marked?.getBoundingClientRect(), scoreWindowFor(element)];
  return boxes.find((box) => box && box.width > 0 && box.height > 0) ?? null;
}

/** Lets an element swell for a moment, about its own middle, wherever its transform has put it. */
function flash(element: Element, swell: number, seconds: number): void {
  if (!(swell > 0) || !(element instanceof SVGGraphicsElement)) return;
  const { x, y, width, height } = boxOf(element);
  const [left, top] = [x + width / 2, y + height / 2];
  const grown = (scale: number) => ({
    transform: `translate(${left}px, ${top}px) scale(${scale}) translate(${-left}px, ${-top}px)`,
  });
  const timing = {
    duration: (seconds > 0 ? seconds : DEFAULT_FLASH_SECONDS) * 1000,
    easing: "ease-out",
  };
  element.animate([grown(1), { ...grown(swell), offset: 0.25 }, grown(1)], { ...timing, composite: "add" });
  element.animate([{ opacity: 1 }, { opacity: 1, offset: 0.25 }, {}], timing);
}

function textOf(value: OscValue | undefined): string {
  return typeof value === "string" ? value.trim() : "";
}

function numberOf(value: OscValue | undefined): number {
  return typeof value === "number" ? value : 0;
}

defineCue("cueOsc", { fire: (cue, { element }) => handleOscCue(cue, element) });
