import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { roomNow } from "../room/roomNow.ts";
import type { Turn } from "./pageTurner.ts";

/** How the performer ends a page before its time. */
export interface SkipActions {
  readonly forAll: () => void;
  readonly forMe: () => void;
}

export interface PageWait {
  readonly isOver: Promise<void>;
  readonly isTimed: boolean;
  /** Asks again when the page ends: that may have moved. */
  lookAgain(): void;
  end(): void;
}

const TICK_MS = 100;
/** A press that lasts this long is for this screen alone. */
const HOLD_MS = 600;
const TOOLTIP = "click: skip ahead for everyone · shift-click or hold: just me, a new draw";

/** Waits for the end of a page on screen. A page with a time shows its seconds, which take presses. */
export function waitForEnd(
  { dur, endsAt }: Turn,
  skip: SkipActions,
  onTick: (remainingMs: number) => void,
): PageWait {
  const box = document.getElementById("singlePage-countdown");
  const listening = new AbortController();
  let resolve = () => {};
  const isOver = new Promise<void>((done) => {
    resolve = done;
  });
  let timer: Timer | undefined;

  function end(): void {
    callOff(timer);
    if (listening.signal.aborted) return;
    listening.abort();
    if (box) box.style.display = "none";
    resolve();
  }

  function tick(): void {
    callOff(timer);
    if (listening.signal.aborted) return;
    const at = endsAt();
    if (at === null) return;
    const remaining = at - roomNow();
    if (remaining <= 0) {
      end();
      return;
    }
    onTick(remaining);
    if (box) box.textContent = String(Math.ceil(remaining / 1000));
    timer = runAfter(Math.min(TICK_MS, remaining), tick);
  }

  if (box && dur !== null) {
    box.title = TOOLTIP;
    box.style.display = "";
    takePresses(box, skip, listening.signal);
  }
  tick();
  return { isOver, isTimed: dur !== null, lookAgain: tick, end };
}

/** The last press has skipped a page by its length. Its click comes when the next page is there already. */
let wasHeld = false;

function takePresses(box: HTMLElement, skip: SkipActions, signal: AbortSignal): void {
  let hold: ReturnType<typeof setTimeout> | undefined;
  const letGo = () => clearTimeout(hold);
  const press = () => {
    letGo();
    wasHeld = false;
    hold = setTimeout(() => {
      wasHeld = true;
      skipForMe();
    }, HOLD_MS);
  };
  const skipForMe = () => {
    console.log("[Page] Countdown held / shift-clicked — skipping for this client only.");
    skip.forMe();
  };
  box.addEventListener("pointerdown", press, { signal });
  box.addEventListener("pointerup", letGo, { signal });
  box.addEventListener("pointercancel", letGo, { signal });
  box.addEventListener(
    "click",
    ({ shiftKey, altKey }) => {
      if (wasHeld) return;
      if (shiftKey || altKey) {
        skipForMe();
        return;
      }
      console.log("[Page] Countdown clicked — skipping ahead.");
      skip.forAll();
    },
    { signal },
  );
  signal.addEventListener("abort", letGo);
}
