import type { Scope } from "../../core/scope.ts";
import type { TextChoice } from "./itemOrder.ts";
import type { TextItem } from "./splitContent.ts";
import type { TextCueParams } from "./textParams.ts";
import type { TextCueToken } from "./waits.ts";

/** One text at work, as each mode of showing it needs to know it. */
export interface Showing {
  readonly params: TextCueParams;
  readonly items: readonly TextItem[];
  /** The element that carries the cue. */
  readonly element: Element | null;
  readonly token: TextCueToken;
  /** All that is shown joins it: it ends with the text, and ending it ends the text. */
  readonly scope: Scope;
  /** A touch on the text takes it away. */
  dismiss(): void;
  /** What the room shows of it; empty where each screen draws by itself. */
  readonly choice: TextChoice;
  /** When it began, in ms of the page's clock: for who comes late, that may be a while ago. */
  readonly from: number;
}

/** Shows a text to its end. The answer stays on the screen when the cue holds. */
export type ShowText = (showing: Showing) => Promise<HTMLElement | undefined>;

/** Ms for which an item is shown. At least a frame, so that an endless cue lets others have a turn. */
export function durationOf({ dur }: TextItem, params: TextCueParams): number {
  return Math.max((dur ?? params.dur) * 1000, 16);
}
