/*
 * Checks that `keyTable` refuses a key with two owners, and that a key press gets the right name
 * in a row and the right signs for typing and pressing.
 */
import { expect, test } from "vitest";
import { pressedKey, typedKey } from "./keyNames.ts";
import { keyOf, keyTable } from "./keyTable.ts";

test("a key that two rows want is refused, and both are named", () => {
  const faster = { key: ["+", "="], label: "Faster" };
  expect(() => keyTable([faster, { key: "=", label: "Equal" }])).toThrow(
    'The key "=" is taken by “Faster”: “Equal” needs another.',
  );
  expect(() => keyTable([{ key: "Escape", label: "Leave" }])).toThrow("“Leave” needs another.");
  expect(keyTable([faster, { key: "Ctrl+=", label: "Equal" }, { label: "No key" }]).get("=")).toBe(faster);
});

// With Meta and Shift held, "Z" becomes "Ctrl+Shift+z": Meta counts as Ctrl, and beside it Shift
// is written out and the letter made small. Shift alone shows only in the key itself, as in "M".
test.each([
  [{ key: "M", shiftKey: true }, "M", "M", "Shift+M"],
  [{ key: "m" }, "m", "m", "M"],
  [{ key: "Z", shiftKey: true, metaKey: true }, "Ctrl+Shift+z", "", "Ctrl+Shift+Z"],
  [{ key: "Enter", ctrlKey: true }, "Ctrl+Enter", "", "Ctrl+Enter"],
  [{ key: "+", shiftKey: true }, "+", "+", "+"],
  [{ key: " " }, " ", "Space", "Space"],
  [{ key: "PageDown", shiftKey: true }, "PageDown", "PgDn", "PgDn"],
])("%o is the key %j of a row, typed as %j and pressed as %j", (event, key, typed, pressed) => {
  expect(keyOf(event as KeyboardEvent)).toBe(key);
  if (typed) expect(typedKey(key)).toBe(typed);
  expect(pressedKey(key)).toBe(pressed);
});
