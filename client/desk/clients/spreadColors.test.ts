/*
 * Checks how spreadColors resolves equal colours, first on small rooms with known answers, then on
 * rooms of 1 to 40 for evenness and for staying put when run again.
 */
import { expect, test } from "vitest";
import { CLIENT_COLORS, spreadColors } from "./spreadColors.ts";

const [red = "", blue = "", green = "", yellow = "", purple = "", orange = ""] = CLIENT_COLORS;

test.each([
  ["the later of two yields to the first free colour", [red, "#FF9999", green], [red, blue, green]],
  ["all who yield know of each other", [red, red, red, blue], [red, green, yellow, blue]],
  ["a colour of one's own yields as well", ["teal", "Teal"], ["teal", red]],
  ["a seventh and an eighth share", [...CLIENT_COLORS, red, red], [...CLIENT_COLORS, red, blue]],
  [
    "whoever leaves a full room makes one place free",
    [red, blue, green, yellow, purple, red],
    [red, blue, green, yellow, purple, orange],
  ],
])("%s", (_, colors, expected) => expect(spreadColors(colors)).toEqual(expected));

test("a room of any size settles at once, and no colour is borne more often than it must be", () => {
  // The formula below yields just 0 for even and 3 for odd indexes, so all arrive with one of two
  // colours and nearly everyone in a large room must yield.
  for (let size = 1; size <= 40; size++) {
    // Some arrive with colours of an earlier evening.
    const colors = Array.from({ length: size }, (_, index) => CLIENT_COLORS[(index * index * 7) % 4] ?? "");
    const spread = spreadColors(colors);
    const counts = CLIENT_COLORS.map((color) => spread.filter((other) => other === color).length);
    expect(Math.max(...counts) - Math.min(...counts)).toBeLessThanOrEqual(1);
    // Pages spread the list again whenever it changes, so a result must not move.
    expect(spreadColors(spread)).toEqual(spread);
  }
});
