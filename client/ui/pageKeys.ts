import { isTypingInInput } from "../state/modes.ts";
import { ESCAPE } from "./keyTable.ts";

/** Listeners for keys that are meant for no field or dialog, such as a tool in the performer's hand. */
export interface KeyContext {
  /** Stable: another context of the same id takes the place of this one. */
  readonly id: string;
  /** The highest is asked first; left out, 0. */
  readonly priority?: number;
  /** Whatever has the focus, such as a list, has its keys first, and the scripts of a score hear of them as well. */
  readonly yields?: true;
  isActive(): boolean;
  /** Answers whether it has used the key. Nobody else hears of it then. */
  handle(event: KeyboardEvent): boolean;
}

const contexts = new Map<string, KeyContext>();

export function registerKeyContext(context: KeyContext): void {
  contexts.set(context.id, context);
}

/** False where the focus gives the key another meaning: in a field, a dialog or a menu, or on a button reached by Tab. */
function isPageKey(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || isTypingInInput()) return false;
  const { target } = event;
  if (!(target instanceof Element)) return true;
  const pressesButton = event.key === " " && target === reached && target.matches("button, summary");
  return !pressesButton && !target.closest('[role="dialog"], [role="menu"]');
}

/** The element that a key has brought the focus to. After a click on a button, Space is the transport's again. */
let reached: EventTarget | null = null;
let isByHand = false;

// Not `:focus-visible`: from the next key on, that is true of a clicked button as well.
addEventListener("pointerdown", () => (isByHand = true), { capture: true });
addEventListener("keydown", () => (isByHand = false), { capture: true });
addEventListener("focusin", ({ target }) => (reached = isByHand ? null : target));

/** Captured, so that tools hear of the key before anybody else. */
addEventListener("keydown", (event) => offer(event, "first") && event.stopPropagation(), { capture: true });
document.addEventListener("keydown", (event) => void offer(event, "yielding"));

function offer(event: KeyboardEvent, turn: "first" | "yielding"): boolean {
  // That one backs out of things.
  if (event.key === ESCAPE.key || !isPageKey(event)) return false;
  const isTaken = [...contexts.values()]
    .filter(({ yields = false }) => yields === (turn === "yielding"))
    .sort((one, other) => (other.priority ?? 0) - (one.priority ?? 0))
    .some((context) => uses(context, event));
  if (isTaken) event.preventDefault();
  return isTaken;
}

function uses(context: KeyContext, event: KeyboardEvent): boolean {
  try {
    return context.isActive() && context.handle(event);
  } catch (error) {
    console.warn(`[shortcuts] context "${context.id}" threw`, error);
    return false;
  }
}
