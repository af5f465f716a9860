import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { decibels } from "./readPeaks.ts";

/** Decibels of the meter's empty end, and of silence. */
const FLOOR = -60;
/** Samples from here on count as cut off. */
const CLIPPING = 0.99;
const CLIP_HOLD_MS = 2000;
/** Shares of the meter, in percent, from which its colour warns. */
const HIGH = 75;
const HIGHEST = 95;

export interface LevelMeter {
  readonly section: HTMLElement;
  /** Shows the highest sample of the moment. */
  show(peak: number): void;
  /** Shows the highest sample of the moment, and remembers the highest level and samples that were cut off. */
  watch(peak: number): void;
  /** Nothing is heard. What was remembered stays. */
  rest(): void;
}

export function makeLevelMeter(): LevelMeter {
  const bar = element("div", { class: "level-bar" });
  const marker = element("div", { class: "level-marker" });
  const now = element("output", { class: "level-now" });
  const highest = element("output", { class: "level-highest" });
  const clip = element("span", { class: "level-clip" }, "CLIP");
  let held = 0;
  let clipTimer: ReturnType<typeof setTimeout> | undefined;

  const showClip = (isClipping: boolean) => {
    clearTimeout(clipTimer);
    clip.toggleAttribute("data-lit", isClipping);
    if (isClipping) clipTimer = setTimeout(showClip, CLIP_HOLD_MS, false);
  };
  const hold = (level: number, text: string) => {
    held = level;
    marker.style.left = `${level}%`;
    highest.value = `Peak: ${text} dB`;
  };
  const show = (peak: number) => {
    const { level, text } = levelOf(peak);
    bar.style.width = `${level}%`;
    bar.dataset.level = level > HIGHEST ? "highest" : level > HIGH ? "high" : "usual";
    now.value = `${text} dB`;
  };
  const rest = () => {
    bar.style.width = "0%";
    bar.dataset.level = "usual";
    now.value = "— dB";
  };
  const reset = () => {
    hold(0, "—");
    showClip(false);
  };
  rest();
  reset();
  return {
    section: element(
      "div",
      { class: "level-meter" },
      element("div", { class: "level-track" }, bar, marker),
      element(
        "div",
        { class: "level-texts" },
        now,
        highest,
        clip,
        button("Reset", reset, { class: "button button--small" }),
      ),
    ),
    show,
    watch(peak) {
      show(peak);
      const { level, text } = levelOf(peak);
      if (level > held) hold(level, text);
      if (peak >= CLIPPING) showClip(true);
    },
    rest,
  };
}

/** The meter's share in percent, and what is written beside it. */
function levelOf(peak: number): { readonly level: number; readonly text: string } {
  const db = peak === 0 ? FLOOR : decibels(peak);
  return { level: Math.max(0, Math.min(100, ((db - FLOOR) / -FLOOR) * 100)), text: db.toFixed(1) };
}
