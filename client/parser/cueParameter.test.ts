import { expect, test } from "vitest";
import { readTdelay } from "./cueParameter.ts";
import { parseCueToAST } from "./parseCue.ts";

test.each([
  ["text(tdelay:1.5, tdelay:3)", 1.5],
  ['audio(src:a, tdelay:"2")', 2],
  ["stop(tdelay:2)", 2],
  ["nav(scroll@B, tdelay:2)", 2],
  ["text(tdelay:-1)", 0],
  ["text(tdelay:soon)", 0],
  ["text(tdelay:[3])", 0],
  ["text(a:1)", 0],
])("%s starts %d s late", (text, seconds) => {
  expect(readTdelay(parseCueToAST(text))).toBe(seconds);
});
