import { expect, test } from "vitest";
import { openScore } from "../engine/scoreForTests.ts";
import { holdPreferences } from "../state/preferences.ts";

test("a press on its button shows the values on this screen, then nothing, then the address alone", async () => {
  const toggle = document.createElement("button");
  toggle.id = "overlay-toggle";
  document.body.append(toggle);
  const { createOscOverlay } = await import("./oscOverlay.ts");
  const svg = await openScore(`<rect width="9" height="9"/>`);
  const { el, update } = createOscOverlay({ anchorEl: svg.querySelector("rect")!, label: "/fx" });
  update("val:0.500");
  const seen = [0, 1, 2, 3].map(() => {
    const text = el.classList.contains("hidden") ? "" : el.textContent;
    const mode = toggle.textContent;
    toggle.click();
    return [mode, text];
  });
  expect(seen.slice(1)).toEqual([
    ["vals", "/fx — val:0.500"],
    ["off", ""],
    ["addr", "/fx"],
  ]);
  holdPreferences({ overlayMode: "off" });
  expect(toggle.textContent).toBe("off");
});
