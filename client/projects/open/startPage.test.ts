import { expect, test } from "vitest";
import { chooseStartPage } from "./startPage.ts";

test.each([
  { wishes: ["coda", "intro"], pages: ["intro", "coda"], opens: "coda" },
  { wishes: ["misspelt", "intro"], pages: ["coda", "intro"], opens: "intro" },
  { wishes: ["home) osc(addr:x", undefined, ""], pages: ["coda", "home"], opens: "home" },
  { wishes: [undefined, "Seite 1", "home"], pages: ["home", "Seite 1"], opens: "Seite 1" },
  { wishes: ["Flo\u0308te"], pages: ["home", "Fl\u00f6te"], opens: "Fl\u00f6te" },
  { wishes: [null, undefined, undefined], pages: ["coda", "verse"], opens: "coda" },
  { wishes: [null, "intro", undefined], pages: [], opens: "intro" },
])("of $wishes with the pages $pages opens $opens", ({ wishes, pages, opens }) => {
  expect(chooseStartPage(wishes, pages)).toBe(opens);
});
