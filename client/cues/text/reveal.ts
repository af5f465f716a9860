import { element as make } from "../../ui/element.ts";
import { fadeIn, fadeOut } from "./fades.ts";
import { runSvgReveal } from "./revealInScore.ts";
import { durationOf, type ShowText } from "./showing.ts";
import { anchorOf, createTextOverlay, keepInWindow, layOverAll, positionOverlay } from "./textOverlay.ts";
import { rafWait, waitUntil } from "./waits.ts";

/** The items come one by one and stay, until they have been read and go together. */
export const runRevealMode: ShowText = async (showing) => {
  const { params, items, token, element, scope, dismiss, from } = showing;
  const anchor = anchorOf(params, element);
  if (anchor instanceof SVGGraphicsElement) return runSvgReveal(showing, anchor);

  const block = createTextOverlay("", params);
  block.classList.add("is-revealed");
  positionOverlay(block, params, element, scope);
  block.addEventListener("click", dismiss);
  scope.add(() => block.remove());
  layOverAll(block, element);
  let at = from;
  for (const item of items) {
    const line = make("div", {}, item.text);
    block.append(line);
    keepInWindow(block);
    fadeIn(line, params.fade);
    at += durationOf(item, params);
    await waitUntil(at, token);
    if (token.cancel) return undefined;
  }
  await waitUntil(at + params.linger * 1000, token);
  if (token.cancel) return undefined;
  fadeOut(block, params.fadeout * 1000);
  await rafWait(params.fadeout * 1000, token);
  return undefined;
};
