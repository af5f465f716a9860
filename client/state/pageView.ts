import { publishFields } from "../core/pageGlobals.ts";

export interface PageViewState {
  /** Whether this screen scrolls the score or shows one of its pages. */
  pageState: { mode: "scroll" | "page"; current: string | null };
}

export const pageView: PageViewState = {
  pageState: { mode: "scroll", current: null },
};

publishFields(pageView, "pageState");
