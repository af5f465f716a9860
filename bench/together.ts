import { apart, watchMotion } from "../tests/motion.ts";
import { closeBrowser, drawing, openStage, writeProject } from "../tests/stage.ts";
import type { Measures } from "./measure.ts";

const FRAME_MS = 1000 / 60;
const SECONDS = 60;

const CUES = [
  "rotate(dur:7)",
  "rotate(dur:2.3, dir:-1)",
  "rotate([0, 90, 200], dur:0.7)",
  "rotate([0, 45], dur:[1, 2], mode:alternate)",
  "scale([1, 1.5], dur:1.1)",
  "scale(2, dur:3)",
  "trans(to:[[20, 10], [40, 90]], dur:1.3, mode:loop)",
  "color(hue(0, 360), dur:5)",
  "color(['#ff0000', '#00ff00', '#0000ff'], dur:0.9)",
  "rotate(dur:11)",
  "o2p(path:river, dur:6, mode:alternate)",
  "o2p(path:river, dur:[1, 3, 2], at:[0.5])",
];

/** Two screens side by side run the same animations, and the second has come a little later. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    const shapes = CUES.map(
      (cue, index) =>
        `<rect id="a${index}" data-velmora="${cue}" x="${10 + index * 12}" y="80" width="10" height="8"/>`,
    );
    const river = `<path id="river" d="M10 40q20 40 40 0t40 0" fill="none"/>`;
    const score = drawing(3000, 200, river + shapes.join(""));
    await writeProject(stage.projectsDir, "ten", { "score.svg": score }, { duration_minutes: 60 });
    const first = await stage.enter("?project=ten");
    await first.waitForFunction("_projectLoaded && clients.some(({ leader }) => leader)");
    const second = await stage.enter("?project=ten");
    await second.waitForFunction("_projectLoaded");
    // A latecomer finds its place within one word of the leader.
    await second.waitForTimeout(4000);
    const [one, other] = await Promise.all([first, second].map((page) => watchMotion(page, SECONDS * 1000)));
    const most = apart(one!, other!);
    return [
      {
        what: `two pages run the same ${Object.keys(one!).length} animations for a minute, at worst apart by`,
        seen: `${most.toFixed(1)} ms`,
        limit: "one frame",
        holds: most < FRAME_MS,
      },
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};
