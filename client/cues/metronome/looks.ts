import { layOver } from "../../score/overlays.ts";
import { geometry } from "../../state/geometry.ts";
import { element as build } from "../../ui/element.ts";
import { opposite } from "./opposite.ts";
import type { MetronomeSettings } from "./settings.ts";

/** How a beat is seen. */
export interface Look {
  beat(number: number): void;
  end(): void;
}

const FLASH_MS = 200;

/** The element itself flashes in the opposite colours. Its own are untouched, whoever changes them meanwhile. */
export function flashElement(element: Element): Look {
  const style = getComputedStyle(element);
  const lit: Record<string, string> = {};
  for (const name of ["fill", "stroke"] as const) {
    const colour = element.getAttribute(name) || style[name];
    const other = opposite(colour);
    if (other) lit[name] = other;
  }
  let last: Animation | undefined;
  return {
    beat() {
      last?.cancel();
      last = element.animate(
        [lit, { ...lit, opacity: 0.35, offset: 0.4 }, { ...lit, opacity: 0.35, offset: 0.6 }, {}],
        FLASH_MS,
      );
    },
    end: () => last?.cancel(),
  };
}

const FADE_MS = 300;
const PULSE_MS = 200;
/** Px between the shape's middle and the upper edge of what it beats over. */
const ABOVE = 10;
const SHAPES: ReadonlySet<string> = new Set(["square", "diamond", "hex", "triangle"]);

/** A shape that swells with each beat and counts it. */
export function showShape(anchor: Element, uid: string, settings: MetronomeSettings): Look {
  const { visual, size, colour, scrolls, showsNumber } = settings;
  const shape = SHAPES.has(visual) ? visual : "circle";
  const id = `cue-metro-${uid}`;
  document.getElementById(id)?.remove();
  const count = build("span");
  const figure = build("div", { id, class: "cue-metronome", "data-shape": shape }, count);
  figure.style.setProperty("--colour", colour);
  const place = build("div", { class: "cue-metronome-place" }, figure);
  place.style.setProperty("--size", `${size}px`);
  const remove = scrolls ? layOver(anchor, place, { keepsSize: true, anchor: above }) : pin(anchor, place);
  return {
    beat(number) {
      if (shape === "triangle") return;
      count.textContent = showsNumber ? String(number) : "";
      figure.animate([{ scale: 1 }, { scale: 1.3 }, { scale: 1 }], { duration: PULSE_MS, easing: "ease" });
    },
    end() {
      // The next one may begin under the same name while this one fades.
      figure.removeAttribute("id");
      figure.animate({ opacity: 0 }, { duration: FADE_MS, easing: "ease", fill: "forwards" }).onfinish =
        remove;
    },
  };
}

function above({ left, top, width }: DOMRect): DOMPoint {
  return new DOMPoint(left + width / 2, top - ABOVE);
}

/** It stays where the screen has its element now, however the score goes on; a latecomer's is at the playhead. */
function pin(anchor: Element, place: HTMLElement): () => void {
  const { x, y } = above(anchor.getBoundingClientRect());
  const { playheadOffsetRatio: playhead, scrollMode } = geometry;
  const isVertical = scrollMode === "vertical";
  const share = (px: number, length: number, isAlong: boolean) =>
    isAlong && (px < 0 || px > length) ? playhead : px / length;
  place.classList.add("is-pinned");
  place.style.setProperty("--x", `${share(x, innerWidth, !isVertical) * 100}%`);
  place.style.setProperty("--y", `${share(y, innerHeight, isVertical) * 100}%`);
  document.body.append(place);
  return () => place.remove();
}
