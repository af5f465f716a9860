import { expect, test } from "vitest";
import { chooseStartPage } from "./startPage.ts";

test.each([
  { wishes: ["coda", "intro"], pages: ["intro", "coda"], opens: "coda" },
  { wishes: ["misspelt", "intro"], pages: ["coda", "intro"], opens: "intro" },
  { wishes: ["home) osc(addr:x", undefined, ""], pages: ["coda", "home"], opens: "home" },
  { wishes: [null, undefined, undefined], pages: ["coda", "verse"], opens: "coda" },
  { wishes: [null, "intro", undefined], pages: [], opens: "intro" },
])("of $wishes with the pages $pages opens $opens", ({ wishes, pages, opens }) => {
  expect(chooseStartPage(wishes, pages)).toBe(opens);
});
