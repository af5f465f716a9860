import { join } from "node:path";
import { closeBrowser, openStage } from "../tests/stage.ts";
import { timeFrames, writeScore } from "./frames.ts";
import type { Measures } from "./measure.ts";

const TRAVELLERS = 50;
const CURVES = 50;

/** Objects that travel on long curved paths, all in sight, while a dense score scrolls by. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    await writeScore(join(stage.projectsDir, "paths"), "horizontal", { hasCues: false, more: travellers() });
    const page = await stage.enter("?project=paths");
    await page.waitForFunction(`_projectLoaded && Object.keys(velmoraAnimRegistry).length === ${TRAVELLERS}`);
    await page.evaluate("startPlayback()");
    const { frames: _, ...times } = await timeFrames(page);
    const moved = await page.evaluate(
      () =>
        new Set(
          [...document.querySelectorAll(".velmora-o2p-anim")].map((one) => one.getAttribute("transform")),
        ).size,
    );
    return [
      {
        what: `a frame with ${moved} objects on paths of ${CURVES} curves over 5000 elements`,
        ...times,
        holds: times.holds && moved === TRAVELLERS,
      },
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

function travellers(): string {
  const curves = Array.from({ length: CURVES }, (_, index) => `t40 ${index % 2 ? -60 : 60}`).join("");
  return Array.from(
    { length: TRAVELLERS },
    (
      _,
      index,
    ) => `<path id="way${index}" d="M50 ${index * 18}q10 60 40 0${curves}" fill="none" stroke="#999"/>
      <circle r="6" cx="50" cy="${index * 18}" data-velmora="o2p(path:way${index}, dur:${20 + index}, rotate:1, observer:0)"/>`,
  ).join("");
}
