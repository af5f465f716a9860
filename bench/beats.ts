import { clicksApart, enterMetronome, writeMetronome } from "../tests/clicks.ts";
import { closeBrowser, openStage } from "../tests/stage.ts";
import { type Measures, percentile } from "./measure.ts";

const SECONDS = 60;
const LIMIT_MS = 3;

/** Two pages beat to one score, and the second has come a little later. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    await writeMetronome(stage.projectsDir);
    const first = await enterMetronome(stage);
    await first.waitForFunction("clients.some(({ leader }) => leader)");
    await first.click("#toggle-button");
    await first.waitForTimeout(3000);
    const second = await enterMetronome(stage);
    await second.waitForTimeout(SECONDS * 1000);
    const beats = await clicksApart(second, first, SECONDS * 2);
    const most = percentile(beats, 0.99);
    return [
      {
        what: `clicks of two pages' metronomes over a minute, 99 of 100 of ${beats.length} apart by less than`,
        seen: `${most.toFixed(2)} ms`,
        limit: `${LIMIT_MS} ms`,
        holds: most < LIMIT_MS,
      },
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};
