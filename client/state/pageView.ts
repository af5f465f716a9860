import { makeListeners } from "../core/listeners.ts";
import { publishState } from "../core/pageGlobals.ts";

export interface PageState {
  readonly mode: "scroll" | "page";
  /** The name of the page on screen. */
  readonly current: string | null;
}

const SCROLLING: PageState = { mode: "scroll", current: null };
const turns = makeListeners<[state: PageState]>("[view] A listener failed:");
const endings = makeListeners("[view] An ending failed:");
let state = SCROLLING;

/** Whether this screen scrolls the score or shows one of its pages. */
export const pageView = {
  get pageState(): PageState {
    return state;
  },
  set pageState(next: PageState) {
    state = next;
    turns.tell(state);
  },
};

/** Called each time the screen turns to a page or back to the score, for what belongs to one of them alone. */
export const onPageView = turns.add;

/** Called as soon as the screen is about to turn, for what must not outlast the view: texts, labels. */
export const onViewEnd = endings.add;

export const endView = endings.tell;

publishState<typeof pageView>({
  pageState: {
    get: () => state,
    set: (next) => {
      pageView.pageState = next;
    },
  },
});
