import { expect, test } from "vitest";
import { adoptSpeed } from "./speed.ts";

test.each([
  [1, "1.0x"],
  [-0.54, "-0.5x"],
  [0.04, "0.04x"],
  [-0.04, "-0.04x"],
])("a rate of %f is shown as %s: a score that creeps does not stand", (rate, text) => {
  document.body.innerHTML = `<span id="speedDisplay"></span>`;
  adoptSpeed(rate);
  expect(document.body.textContent).toBe(text);
});
