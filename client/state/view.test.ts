/*
 * Pins down how an address's query string becomes a view, including stray blanks, capitals,
 * repeats and misspellings.
 */
import { expect, test } from "vitest";
import { viewOf } from "./view.ts";

test.each([
  ["", "score"],
  ["?view=", "score"],
  ["?view=LIVE", "live"],
  ["?view=%20transport%20", "transport"],
  ["?view=live&view=score", "live"],
  ["?view=liev", "score"],
])("the address %j asks for the view %s", (search, view) => {
  expect(viewOf(search)).toBe(view);
});
