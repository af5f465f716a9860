import { publishState } from "../../core/pageGlobals.ts";
import { onPreference } from "../../state/preferences.ts";

let font = "";

/** The font that the project gives to all texts; empty for that of the page. */
export const textFont = (): string => font;

onPreference("textFont", (chosen) => {
  font = chosen.trim();
});
publishState<{ textFont: string }>({
  textFont: {
    get: textFont,
    set: (next) => {
      font = String(next ?? "");
    },
  },
});
