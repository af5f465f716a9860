import { publishFields } from "../core/pageGlobals.ts";

export interface MenuState {
  /** A menu hangs open from a bar: the bars stay, and taps on the score do nothing. */
  __velmoraMenuActive: boolean;
}

export const menuState: MenuState = { __velmoraMenuActive: false };

publishFields(menuState, "__velmoraMenuActive");
