import { runAfter } from "../../core/runAfter.ts";
import type { Scope } from "../../core/scope.ts";
import { fadeIn, fadeOut } from "./fades.ts";
import { generateShuffledSequence } from "./itemOrder.ts";
import { durationOf, type Showing, type ShowText } from "./showing.ts";
import type { TextItem } from "./splitContent.ts";
import { createTextOverlay, keepInWindow, layOverAll, positionOverlay } from "./textOverlay.ts";
import { rafWait, waitUntil } from "./waits.ts";

/** One of the items, drawn by chance. */
export const runPickMode: ShowText = async (showing) => {
  const { items, params, token, choice, from } = showing;
  const item = items[choice.index ?? Math.floor(Math.random() * items.length)]!;
  const { overlay } = showItem(showing, item, true);
  await waitUntil(from + durationOf(item, params), token);
  if (!params.hold) await leave(overlay, showing);
  return overlay;
};

/** All items, each giving way to the next. They keep to their times, so that all screens change together. */
export const runCycleMode: ShowText = async (showing) => {
  const { items, params, token, from } = showing;
  const orderOf = orderOfPasses(showing);
  const passMs = items.reduce((sum, item) => sum + durationOf(item, params), 0);
  let at = from;
  let shown: ShownItem | undefined;
  for (let pass = 0; pass < params.loop && !token.cancel; pass++) {
    // This screen may have slept, or come to a page that the others have had for a while.
    const missed = Math.min(Math.floor((performance.now() - at) / passMs), params.loop - 1 - pass);
    if (missed > 0) {
      pass += missed;
      at += missed * passMs;
    }
    const order = orderOf(pass);
    for (const [place, index] of order.entries()) {
      at += durationOf(items[index]!, params);
      const isLast = pass === params.loop - 1 && place === order.length - 1;
      if (at <= performance.now() && !isLast) continue;
      const before = shown;
      shown = showItem(showing, items[index]!, !before);
      if (before) giveWay(before, params.fade);
      await waitUntil(at, token);
      if (token.cancel) return undefined;
    }
  }
  if (shown && !params.hold) await leave(shown.overlay, showing);
  return shown?.overlay;
};

interface ShownItem {
  readonly overlay: HTMLElement;
  /** Of an endless text, nothing of an item remains once the next has taken its place. */
  readonly scope: Scope;
}

function giveWay({ overlay, scope }: ShownItem, ms: number): void {
  fadeOut(overlay, ms);
  runAfter(ms, scope.dispose);
}

function orderOfPasses({ params, items, choice }: Showing): (pass: number) => readonly number[] {
  const count = items.length;
  const inOrder = [...items.keys()];
  if (params.mode !== "shuffle") return () => inOrder;
  const { sequence } = choice;
  if (!sequence?.length) return () => generateShuffledSequence(count, 1);
  return (pass) => inOrder.map((index) => sequence[(pass * count + index) % sequence.length]!);
}

function showItem(
  { params, element, scope, dismiss }: Showing,
  { text }: TextItem,
  isFirst: boolean,
): ShownItem {
  const overlay = createTextOverlay(text, params);
  // The target gives way once, for as long as anything stands over it.
  positionOverlay(overlay, params, element, isFirst ? scope : undefined);
  overlay.addEventListener("click", dismiss);
  const life = scope.child();
  life.add(() => overlay.remove());
  layOverAll(overlay, element);
  keepInWindow(overlay);
  fadeIn(overlay, params.fade);
  return { overlay, scope: life };
}

async function leave(overlay: HTMLElement, { params, token }: Showing): Promise<void> {
  if (token.cancel) return;
  fadeOut(overlay, params.fade);
  await rafWait(params.fade, token);
}
