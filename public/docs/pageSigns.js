/** The signs on the buttons of the score page, for the texts that speak of them. */
import { readFileSync } from "node:fs";
import { tellButton } from "./pageActions.js";

const read = (path) => readFileSync(new URL(`../../${path}`, import.meta.url), "utf8");
const scorePage = read("client/pages/score/index.html");

/** The sign of the button with this id, which screen readers call as the page does. */
export function drawSign(id) {
  const button = new RegExp(`<button id="${id}"[\\s\\S]*?</button>`).exec(scorePage)?.[0] ?? "";
  const label = tellButton(id);
  const [, icon] = /#sign-([\w-]+)/.exec(button) ?? [];
  if (!icon) throw new Error(`The score page has no sign for the button ${id}.`);
  const [, shapes] = /<svg[^>]*>([\s\S]*)<\/svg>/.exec(read(`node_modules/lucide-static/icons/${icon}.svg`));
  return `<svg class="sign" viewBox="0 0 24 24" role="img" aria-label="${label}">${shapes.replace(/\s+/g, " ").trim()}</svg>`;
}
