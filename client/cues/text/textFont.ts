import { publishState } from "../../core/pageGlobals.ts";
import { onPreferences } from "../../state/project.ts";

let font = "";

/** The font that the project gives to all texts; empty for that of the page. */
export const textFont = (): string => font;

onPreferences(({ textFont: chosen }) => {
  font = typeof chosen === "string" ? chosen.trim() : "";
});
publishState<{ textFont: string }>({
  textFont: {
    get: textFont,
    set: (next) => {
      font = String(next ?? "");
    },
  },
});
