import { expect, test, vi } from "vitest";
import { updateCueElement } from "../engine/registerCue.ts";
import "../cues/audio/audio.ts";
import "../cues/image.ts";
import "../cues/o2p/o2p.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { sharedAudioCtx } from "../sound/graph/audioContext.ts";
import { reachMoment } from "../state/projectLife.ts";
import { notePageNames } from "./macros/pageNames.ts";
import { tellWhatIsLeft } from "./problems.ts";

test("a cue that is saved with a mistake while the score is open says so on the screen", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  await reachMoment("opening");
  notePageNames("pages/intro.svg", '<svg><rect id="lamp"/></svg>');
  const svg = await openScore(`<rect id="boat" data-velmora="synth(dur:1)" width="5" height="5"/>`);
  await reachMoment("playable");
  const notice = () => document.getElementById("velmora-notice")?.textContent ?? "";
  for (const [text, problem] of [
    ["synth(freq=440)", `the rectangle “boat”: = can only stand between plain quotes`],
    ["osc(addr:Fluß)", `the rectangle “boat”: Without effect, at character 13`],
    ["fade(mode:fadein)", "Do you mean “in”?"],
    ["color([red, blu, GOLD, '#abc', none])", "“blu” means nothing to color. Do you mean “blue”?"],
    ["fade(target:nobody)", "there is no shape called “nobody”"],
    ["ui(uid:lamp, visible:0) page(intro) ui(uid:ghost, visible:0)", "there is no shape called “ghost”"],
    ["controlXY(touchpt:boat, handle:['', noone])", "there is no shape called “noone”"],
    ["o2p(path:rver)", "there is no line called “rver”"],
    ["image(src:'Full moon.png')", "“Full moon.png” is not in the folder images"],
    ["audio(src:bll)", "“bll.wav” is not in the folder audio"],
    ["rotat(dur:2)", "Do you mean “rotate”?"],
  ] as const) {
    updateCueElement(svg.querySelector("#boat"), text);
    await vi.waitFor(() => expect(notice()).toContain(problem));
    expect(notice()).not.toContain("lamp");
  }
  vi.restoreAllMocks();
});

test("all mistakes can be read, and after a save those that are left", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await reachMoment("opening");
  const cues = ["fade(mode:fadein)", "synth(frq:440)", "scale(2, dru:1)", "o2p(path:rver)", "color([blu])"];
  const svg = await openScore(
    cues.map((cue, at) => `<rect id="r${at}" data-velmora="${cue}" width="5" height="5"/>`).join(""),
  );
  await reachMoment("playable");
  const notice = () => document.getElementById("velmora-notice");
  const listed = () =>
    Array.from(document.querySelectorAll("#score-problems li"), ({ textContent }) => textContent);
  await vi.waitFor(() => expect(notice()?.textContent).toContain("5 things"));
  notice()!.querySelector<HTMLElement>(".button")!.click();
  expect(listed()).toHaveLength(5);
  notice()!.remove();
  updateCueElement(svg.querySelector("#r0"), "fade(mode:in)");
  svg.querySelector("#r1")!.remove();
  tellWhatIsLeft();
  expect(notice()?.textContent).toContain("3 things");
  expect(listed()).toHaveLength(3);
  expect(listed()).toContainEqual(expect.stringContaining("“rver”"));
  for (const rect of svg.querySelectorAll("rect")) rect.remove();
  tellWhatIsLeft();
  expect([notice(), listed()]).toEqual([null, ["Nothing any more."]]);
  document.querySelector<HTMLElement>("#score-problems .dialog-footer button")!.click();
  vi.restoreAllMocks();
});

test("sounds that only this device can't play are not blamed on the score, and stay told of while more is wrong", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(HTMLMediaElement.prototype, "canPlayType").mockImplementation((type) =>
    type === "audio/ogg" ? "" : "maybe",
  );
  vi.spyOn(sharedAudioCtx, "decodeAudioData").mockRejectedValue(new DOMException("", "EncodingError"));
  const served = vi.spyOn(globalThis, "fetch");
  await reachMoment("opening");
  const svg = await openScore(
    `<rect id="a.ogg" width="5" height="5"/><rect id="b.wav" width="5" height="5"/><rect id="c.ogg" width="5" height="5"/>`,
  );
  await reachMoment("playable");
  const notice = () => document.getElementById("velmora-notice")?.textContent ?? "";
  for (const [file, content, texts] of [
    ["a.ogg", "OggS", ["This device can't play “a.ogg”. WAV, MP3, M4A and MP4 play on all devices."]],
    ["b.wav", "Dear all", ["can't play “a.ogg”.", "The score needs a look: “b.wav” is damaged"]],
    ["c.ogg", "OggS", ["“c.ogg” and 1 other file", "“b.wav” is damaged"]],
  ] as const) {
    served.mockImplementation(async () => new Response(content));
    updateCueElement(svg.querySelector(`[id="${file}"]`), `audio(src:${file})`);
    await vi.waitFor(() => {
      for (const text of texts) expect(notice()).toContain(text);
    });
  }
  vi.restoreAllMocks();
});
