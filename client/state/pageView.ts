import { publishState } from "../core/pageGlobals.ts";

export interface PageState {
  readonly mode: "scroll" | "page";
  /** The name of the page on screen. */
  readonly current: string | null;
}

const SCROLLING: PageState = { mode: "scroll", current: null };
const listeners = new Set<(state: PageState) => void>();
let state = SCROLLING;

/** Whether this screen scrolls the score or shows one of its pages. */
export const pageView = {
  get pageState(): PageState {
    return state;
  },
  set pageState(next: PageState) {
    state = next;
    for (const listener of listeners) listener(state);
  },
};

/** Called each time the screen turns to a page or back to the score, for what belongs to one of them alone. */
export function onPageView(listener: (state: PageState) => void): void {
  listeners.add(listener);
}

const endings = new Set<() => void>();

/** Called as soon as the screen is about to turn, for what must not outlast the view: texts, labels. */
export function onViewEnd(listener: () => void): void {
  endings.add(listener);
}

export function endView(): void {
  for (const listener of endings) {
    try {
      listener();
    } catch (error) {
      console.error("[view] an ending failed:", error);
    }
  }
}

publishState<typeof pageView>({
  pageState: {
    get: () => state,
    set: (next) => {
      pageView.pageState = next;
    },
  },
});
