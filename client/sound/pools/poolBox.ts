import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import type { Scope } from "../../core/scope.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { formatAudioImpulseOverlay, formatAudioPoolOverlay, parseOverlayLevel } from "../labels/boxTexts.ts";
import { createAudioOverlay, type InfoBox } from "../labels/infoBox.ts";
import type { FolderCue } from "./poolFolder.ts";

/** The info box of a pool that shows no waveform. For a moment it says what each hit plays. */
interface PoolBox {
  readonly box: InfoBox;
  /** What it says between the hits; empty for one that comes and goes with them. */
  readonly text: string;
  readonly scope: Scope;
  timer?: Timer;
}

const HIT_MS = 1500;

const boxes = new WeakMap<Element, PoolBox>();

export function primePoolBox(element: Element, { type, params }: FolderCue): void {
  const format = type === "cueAudioPool" ? formatAudioPoolOverlay : formatAudioImpulseOverlay;
  const level = parseOverlayLevel(params["overlay"]);
  if (level > 0) addBox(element, format(params, level));
}

export function showHit(element: Element, text: string): void {
  const shown = boxes.get(element) ?? addBox(element, "");
  const { box } = shown;
  box.update(text);
  box.el.classList.add("is-active");
  callOff(shown.timer);
  shown.timer = runAfter(HIT_MS, () => {
    box.update(shown.text);
    box.el.classList.remove("is-active");
    if (!shown.text) shown.scope.dispose();
  });
}

function addBox(element: Element, text: string): PoolBox {
  const scope = scopeOf(element).child();
  const shown: PoolBox = { box: createAudioOverlay(element, text), text, scope };
  boxes.set(element, shown);
  scope.add(() => {
    callOff(shown.timer);
    boxes.delete(element);
    shown.box.destroy();
  });
  return shown;
}
