/*
 * Builds one shape for each pair of a cue and a value that might follow a signal, then fires them
 * all on one page and sees which really follow. The pairs come from the records in CUE_KINDS, so a
 * new kind is taken in without a change here. What followed is gathered in two ways, from the live
 * subscribers on the page's bus and from its console, and compared with what the records promise.
 */
import { cp } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { CueKind } from "../client/parser/kinds/cueKind.ts";
import { CUE_KINDS, type CueType } from "../client/parser/kinds/cueKinds.ts";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

/** What cues need besides, to come as far as all their values. */
const BESIDE: Partial<Record<CueType, string>> = {
  cueTrans: "to:[[50, 0]]",
  cueColor: "values:[red, blue]",
  cueO2P: "path:line, rotate:spin",
  cueAudio: "src:bell.wav",
  cueAudioPool: "path:bells",
  cueAudioImpulse: "path:bells",
  cueSynth: "filter:{type:lp}",
  cueImage: "src:moon.svg",
  cueVideo: "file:sea.mp4, new:1",
  cueText: "scroll:moon",
  cueNotation: "pitches:[c4]",
  cueUi: "uid:line, visible:true",
  cueOsc: "addr:a",
  cueMidi: "note:60",
  oscCtrl: "addr:a",
  cueControlXY: "touchpt:line",
};

const kinds = Object.entries<CueKind>(CUE_KINDS) as [CueType, CueKind][];

/** Each value that may follow a signal, with one of its own: `cueFade-from`. */
const asked = kinds.flatMap(([type, { words, parameters, needs, follows = [] }]) => {
  const [word] = words;
  if (!word) return [];
  // Stops at a kind that cannot act on the tested value alone, because otherwise its cue would do
  // nothing and the fault would be sought in its record.
  if (needs && !BESIDE[type] && follows.some((name) => !needs.includes(name)))
    throw new Error(`${type} does nothing without “${needs.join("” or “")}”: BESIDE has to say what it has.`);
  // Numbers are asked about even if "follows" leaves them out, which is how a value that follows
  // without being named comes to light.
  const numbers = Object.entries(parameters).flatMap(([name, { number }]) => (number ? name : []));
  // A name in both lists is taken once: numbers a and b with follows b and c give a, b and c.
  return [...new Set([...numbers, ...follows])].map((name) => {
    // The signal has the name of the shape's id, so a subscriber or a console line tells which
    // value of which cue it belongs to.
    const value = `${name}:follow(${type}-${name}.t, 0, 1)`;
    return {
      type,
      name,
      isPromised: follows.includes(name),
      source: `${type}-${name}`,
      cue: `${word}(${[BESIDE[type], value].filter(Boolean).join(", ")})`,
    };
  });
});

test("cues follow signals by the values that their records name, and by no others", async () => {
  const shapes = asked.map(({ type, source, cue }, index) => {
    const [x, shape] = [100 + index * 20, type === "oscCtrl" ? "path" : "rect"];
    // Has the attributes of both shapes at once: a rect uses x and y, a path uses d, and each
    // ignores the rest.
    const place = `x="${x}" y="100" width="10" height="10" d="M${x} 100h10"`;
    return `<${shape} id="${source}" ${place} data-velmora="${cue}"/>`;
  });
  const line = '<path id="line" d="M100 200h300" fill="none"/>';
  await writeProject(stage.projectsDir, "values", {
    "score.svg": drawing(8000, 400, line + shapes.join("")),
  });
  for (const [file, demo] of [
    ["audio/bell.wav", "demo-sounds"],
    ["images/moon.svg", "demo-connections"],
    ["video/sea.mp4", "demo-first-light"],
  ])
    await cp(join("scores", demo!, file!), join(stage.projectsDir, "values", file!));
  await cp("scores/demo-sounds/audio/bell.wav", join(stage.projectsDir, "values/audio/bells/bell.wav"));

  const page = await stage.enter("values");
  // Nothing sounds before a touch.
  await page.mouse.click(600, 600);
  // A value that is asked once, as the cue fires, leaves nothing but this line.
  const followed = new Set<string>();
  // Set before the cues fire, as a line that is missed is not written again.
  page.on("console", (message) => {
    const path = /Applying existing value for (\S+)\.t/.exec(message.text())?.[1];
    if (path) followed.add(path);
  });
  const sources = JSON.stringify(asked.map(({ source }) => source));
  // The set only grows between calls, so a value that followed for a moment counts even if its cue
  // has ended since.
  const findFaults = async () => {
    const live = await page.evaluate<string[]>(
      `import("/client/paramBus.js").then((bus) => ${sources}.filter((source) => bus.hasSubscribers(source + ".")))`,
    );
    for (const source of live) followed.add(source);
    return asked.flatMap(({ type, name, isPromised, source }) => {
      // Right in two cases: promised and followed, or neither. The empty list vanishes in flatMap,
      // so only faults remain.
      if (isPromised === followed.has(source)) return [];
      return isPromised
        ? `${type}: “follows” names “${name}”, which follows no signal`
        : `${type}: “${name}” follows a signal, and “follows” does not name it`;
    });
  };
  // A first look before anything is fired, for cues that subscribe as soon as the drawing is
  // there.
  await findFaults();
  // All signals get their value before the first cue fires, so that one asked only at that moment
  // finds something. The debug switch comes before the cues too, since the listener above lives on
  // what they log.
  await page.evaluate(`import("/client/paramBus.js").then((bus) => {
    for (const source of ${sources}) bus.set(source + ".t", 0.5);
    VELMORA_BINDING_DEBUG = true;
    for (const source of ${sources}) {
      const element = document.getElementById(source);
      handleCueTrigger(element.dataset.velmora, false, true, element);
    }
  })`);
  // Asks again until no fault is left; if time runs out, the failure shows the remaining
  // sentences.
  await expect.poll(findFaults).toEqual([]);
});
