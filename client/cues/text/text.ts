/*
 * Turns the ways a text cue can start (a press, an extent, the score, another screen) into calls
 * of `handleCueTextFromAST`, whose third argument says what caused the start or carries a choice
 * already made. `takeUp` remembers each text as it is found, because `follows` and messages from
 * other screens look it up later in `knownTexts`. Toggles and stops read `textRuns` and keep no
 * state of their own. Starts that come before the project has loaded wait in a list until it is
 * playable.
 */
import type { Message } from "../../../common/messages.ts";
import { isBy } from "../../core/happening.ts";
import { onMessage } from "../../core/room.ts";
import { defineCue, type FoundCue, type ScanAnswer } from "../../engine/defineCue.ts";
import { isCueOf } from "../../parser/nodes.ts";
import { elementOfName } from "../../score/sharedElement.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { asWish, byHand, isJustWished } from "../../transport/jumps/eventIdentity.ts";
import { roomNow } from "../../transport/room/roomNow.ts";
import { watchPresses } from "../../ui/presses.ts";
import { watchExtent } from "./extents.ts";
import { NO_CHOICE } from "./itemOrder.ts";
import { type KnownText, knownTexts, ownText, rememberText } from "./knownTexts.ts";
import { placesOfContent } from "./loadContent.ts";
import { showPreview } from "./preview.ts";
import {
  endText,
  endTextByHand,
  handleCueTextFromAST,
  hearTextEnd,
  isTextRunning,
  runningText,
  stopAllCueTexts,
  textRuns,
} from "./runText.ts";
import "./lateScreens.ts";
import { parseTextParams, type TextCue, type TextCueParams } from "./textParams.ts";

/**
 * `text(cycle:["one", "two"])` shows words over the score: one of several, all in turn, a teleprompter, a news crawl,
 * or lines that come and stay.
 */

function takeUp({ cue, element }: FoundCue<"cueText">): ScanAnswer {
  const params = parseTextParams(cue, element);
  rememberText(cue, element, params.uid);
  const isPressed = params.trig === "click" || params.trig === "toggle";
  if (params.hide) hideFromTheStart(element, isPressed);
  showPreview(params.uid, element).catch((error) => console.error("[cueText] Error:", error));
  // A cue whose element is not on the score starts this way even without `autostart`.
  if (params.autostart || !isOnScore(element)) startWithScore(cue, element);
  switch (params.trig) {
    case "click":
      watchPresses(element, scopeOf(element), {
        click: () => void byHand(() => handleCueTextFromAST(cue, element, "this screen"), params.uid),
      });
      return "taken";
    case "toggle":
      toggleByPresses(cue, element, params);
      return "taken";
    case "extent":
      watchExtent(element, scopeOf(element), {
        enter: (isEvent) =>
          void handleCueTextFromAST(cue, element, isEvent ? "this screen" : "its place", params.uid),
        leave: () => takeBack(params.uid, element),
      });
      return "taken";
    default:
      return undefined;
  }
}

/** Hides an element that only marks the place of its words. */
function hideFromTheStart(element: Element, isPressed: boolean): void {
  if (!(element instanceof SVGElement || element instanceof HTMLElement)) return;
  const { style } = element;
  const { opacity, visibility, pointerEvents } = style;
  // In SVG, `all` lets a shape take presses in spite of `visibility: hidden`, so a click or toggle
  // cue still works unseen. With any other trigger, `none` lets presses through to what lies
  // below. The inline values read above come back when the element's scope ends.
  Object.assign(style, { opacity: "0", visibility: "hidden", pointerEvents: isPressed ? "all" : "none" });
  scopeOf(element).add(() => Object.assign(style, { opacity, visibility, pointerEvents }));
}

/** Starts a text with its score. Nobody would read it behind the loader. */
function startWithScore(cue: TextCue, element: Element): void {
  const { signal } = scopeOf(element);
  const start = () => {
    // The start may have waited in the list while the element's scope ended, so the signal is read
    // when it runs, not when it is queued.
    if (!signal.aborted) void handleCueTextFromAST(cue, element, "its place");
  };
  if (project._projectLoaded) start();
  else waiting.push(start);
}

const waiting: (() => void)[] = [];

function toggleByPresses(cue: TextCue, element: Element, params: TextCueParams): void {
  const { uid } = params;
  watchPresses(element, scopeOf(element), {
    click() {
      const run = textRuns.get(uid);
      // A run under the same uid that belongs to another element counts as off here, so the press
      // starts this element's text instead of ending the other one.
      const isOn = isTextRunning(uid) && run?.element === element;
      if (isOn && isJustWished(run.event, uid)) return;
      if (!isOn) void byHand(() => handleCueTextFromAST(cue, element, "this screen", uid), uid);
      else {
        endTextByHand(uid);
        void showPreview(uid, element);
      }
    },
  });
}

/** Ends a text, and shows its element as before the start. Other screens do so by themselves. */
function takeBack(uid: string, element: Element): void {
  endText(uid);
  void showPreview(uid, element);
}

/** Whether one of the element's own texts has brought this one as its `next:`. */
function follows(cue: TextCue, element: Element | null): boolean {
  const own = element ? [...knownTexts.values()].flat().filter((text) => text.element === element) : [];
  // True only if the element has remembered texts and this cue is none of them. A null element, or
  // one with nothing remembered, gives false, and `fire` then names this screen as the cause.
  return own.length > 0 && own.every((text) => text.cue !== cue);
}

/** Another screen has started a text. */
function handleCueTextFromNetwork(message: Message<"cueText">): void {
  const { cueId, uid, selectedIndex = null, shuffledSequence = null, at, elapsedTime, isOver } = message;
  const named = knownTexts.get(cueId) ?? [];
  // Several texts can share a cueId. With a uid only the exact one will do; without it the last in
  // the list is taken.
  const known = uid ? named.find((one) => one.uid === uid) : named.at(-1);
  // What the message itself describes goes first, then a text remembered here, then one that is
  // merely running.
  const text = toldText(message) ?? known ?? runningText(uid ?? cueId);
  if (!text) {
    console.warn(`[cueText] Network: no AST found for: ${cueId}`);
    return;
  }
  const { cue, element } = text;
  if (isOver) {
    // The preview returns only if `hearTextEnd` accepts the end; a message without `at` counts as
    // ending now.
    if (hearTextEnd(text.uid, at ?? roomNow()) && element) void showPreview(text.uid, element);
    return;
  }
  const choice = { index: selectedIndex, sequence: shuffledSequence };
  // Only a message without a numeric `elapsedTime` counts as a start by hand.
  const isByHand = typeof elapsedTime !== "number";
  void handleCueTextFromAST(cue, element, { ...choice, at, isByHand }, text.uid);
}

/** A text that another screen describes, since no shape here is known for it: a button may have brought it. */
function toldText({ uid, cueId, cue, element: name }: Message<"cueText">): KnownText | null {
  const element = name ? elementOfName(name) : null;
  // A name that finds no element here gives null, so the caller goes on to its own known texts. A
  // message with no name at all is accepted with a null element.
  return isCueOf(cue, "cueText") && (element || !name) ? { uid: uid ?? cueId, cue, element } : null;
}

onMessage("cueText", handleCueTextFromNetwork);
onProject("playable", () => {
  // `splice(0)` empties the list before the first start runs, so none runs twice if the project
  // becomes playable again.
  for (const start of waiting.splice(0)) start();
});
defineCue("cueText", {
  readsDrawing: true,
  found: takeUp,
  shows: (cue) => [placesOfContent(parseTextParams(cue, null))],
  fire(cue, { element }) {
    const by = follows(cue, element) ? "the text before it" : "this screen";
    const start = () =>
      handleCueTextFromAST(cue, element, isBy("others") ? { ...NO_CHOICE, isByHand: true } : by);
    return isBy("hand") ? asWish(parseTextParams(cue, element).uid, start) : start();
  },
  stop(uid) {
    if (uid) return endText(uid);
    stopAllCueTexts();
    // Without a uid, texts begun by hand that `ownText` does not find for their element are ended
    // one by one as well. The loop walks a copy, so ending a text cannot disturb it.
    for (const [name, { element, isByHand }] of [...textRuns])
      if (isByHand && !ownText(name, element)) endText(name);
  },
});
