import { watchLayout } from "../../core/frame.ts";
import { layOver } from "../../score/overlays.ts";
import { element } from "../../ui/element.ts";

/** A small text on a sound's element, for sounds that show no waveform. It rides with the score. */
export interface InfoBox {
  readonly el: HTMLElement;
  update(text: string): void;
  /** It goes by itself with the element's cues. */
  destroy(): void;
}

/** Pixels from the element's corner. */
const INSET = 4;
const NARROWEST = 150;

export function createAudioOverlay(anchor: Element, text: string): InfoBox {
  const el = element("div", { class: "velmora-audio-overlay" }, text);
  // A performer may have placed a sound that nobody sees.
  if (anchor.closest('[data-mode="hidden"]')) el.style.visibility = "hidden";
  const destroy = layOver(anchor, el, {
    keepsSize: true,
    anchor: ({ left, top }) => new DOMPoint(left + INSET, top + INSET),
  });
  const stopLooking = watchLayout(() => {
    stopLooking();
    const width = Math.max(NARROWEST, anchor.getBoundingClientRect().width - 2 * INSET);
    return () => {
      el.style.maxWidth = `${width}px`;
    };
  });
  return {
    el,
    update(next) {
      el.textContent = next;
    },
    destroy,
  };
}
