import type { Scope } from "../../core/scope.ts";
import { keepPresses } from "../../ui/ownPresses.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { isHandleMuted, toggleHandleMuted } from "./mutes.ts";
import type { PadHandle } from "./padHandle.ts";

/** How long it waits to be pressed. */
const STAY_MS = 2000;
const FADE_MS = 150;
/** From the middle of its handle, to the right and upwards. */
const DISTANCE = 18;

/** Beside a handle that was tapped: lets a performer take it out of what moves by itself, or give it back. */
export function showMuteSwitch(uid: string, { id, touch, middle }: PadHandle, scope: Scope): void {
  const disc = svgElement("circle", {
    class: "controlxy-mute-overlay-bg",
    r: 12,
  });
  const letter = svgElement("text");
  const { x, y } = middle();
  const { unit } = touch;
  const place = `translate(${x + DISTANCE * unit}, ${y - DISTANCE * unit}) scale(${unit})`;
  const area = svgElement("g", { class: "controlxy-mute-overlay", transform: place }, disc, letter);
  const show = () => {
    const isMuted = isHandleMuted(uid, id);
    setAttributes(disc, { fill: isMuted ? "#ff6b6b" : "#4ecdc4" });
    letter.textContent = isMuted ? "M" : "A";
  };
  show();
  touch.paper.append(area);
  area.animate({ opacity: [0, 1] }, { duration: FADE_MS, easing: "ease-out" });

  let timer: ReturnType<typeof setTimeout>;
  const hideLater = () => {
    clearTimeout(timer);
    timer = setTimeout(scope.dispose, STAY_MS);
  };
  hideLater();
  scope.add(() => {
    clearTimeout(timer);
    area.style.pointerEvents = "none";
    area.animate({ opacity: [1, 0] }, { duration: FADE_MS, fill: "forwards" });
    setTimeout(() => area.remove(), FADE_MS);
  });

  const { signal } = scope;
  keepPresses(area, scope, "1");
  area.addEventListener(
    "click",
    (event) => {
      event.preventDefault();
      event.stopPropagation();
      toggleHandleMuted(uid, id);
      show();
      hideLater();
    },
    { signal },
  );
}
