/*
 * Feeds the parser random rows of tokens, damaged cues and very long repetitive texts. Both tests
 * go through expectAnswer, which accepts a result or the one permitted error and throws for
 * anything else, with the text as its message.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { parseCueToAST, parseUseDirective } from "./parseCue.ts";

/** Whatever text arrives, the parser answers or says "Parsing failed", and does so at once. */
const CUES = [
  "cue:synth(env:{a:0.1, b:[1, [2]]}, freq:Pseq([~C4, ~E4], synth(wave:saw), rand(1, 2), inf), if:a.t>1)",
  "button(label:'Go', trigger:ui('#p', trigger:osc(addr:/x/y), uid:a), mode:overlay, style(color:#f00))",
  "page(Pseq([p1, p2:3], inf), after:nav(scroll@B))",
  "rotate(90, trig:midi, midi:cc64@1, dur:2-5)",
  'video(file:"a b.webm", size:640x360, opacity:mul(follow(a.t), .5))',
];
/**
 * Cues fall into words, runs of blanks and single characters: “dur:2-5” gives dur, :, 2, - and 5.
 * The last two names exist on every plain object, so a careless lookup by key would find them.
 */
const PIECES = [
  ...CUES.flatMap((cue) => cue.match(/[\w.]+|\s+|./g) ?? []),
  ..."é;\\*~#.-+@\0\n\u{1f3b5}",
  "constructor",
  "__proto__",
];

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

test("answers or refuses any row of tokens and any cut or damaged cue", () => {
  const random = seeded(1);
  const pick = (from: readonly string[]) => from[Math.floor(random() * from.length)] ?? "";
  for (let run = 0; run < 2_000; run += 1) {
    const cue = pick(CUES);
    const cut = Math.floor(random() * cue.length);
    expectAnswer(cue.slice(0, cut));
    // Puts a piece in at the cut and drops zero to two of the characters after it.
    expectAnswer(cue.slice(0, cut) + pick(PIECES) + cue.slice(cut + Math.floor(random() * 3)));
    expectAnswer(Array.from({ length: 12 }, () => pick(PIECES)).join(""));
  }
});

test("is done with 10,000 characters of anything within a second", () => {
  const random = seeded(2);
  const units = [
    "text(a:",
    "rotate([",
    "synth(a:Pseq(",
    "button(trigger:",
    "1-",
    "a.",
    "-1",
    "'",
    '"',
    "x",
    " ",
    "{a:",
  ];
  // repeat drops the fraction: “text(a:” has 7 characters and comes 1428 times, 9996 in all.
  const texts = units.map((unit) => unit.repeat(10_000 / unit.length));
  texts.push(`text(a:${"[".repeat(5000)}${"]".repeat(4990)})`, `${"1-".repeat(4990)} /a`);
  texts.push(Array.from({ length: 5000 }, () => PIECES[Math.floor(random() * PIECES.length)]).join(""));
  texts.push(`text(${"a:1,".repeat(2500)})`);
  for (const text of texts) {
    // The processor's time, since the clock's also counts what else the machine is doing.
    const start = process.cpuUsage();
    expectAnswer(text);
    // cpuUsage counts microseconds, so the division gives milliseconds.
    expect(process.cpuUsage(start).user / 1000, text.slice(0, 20)).toBeLessThan(1000);
  }
});

function expectAnswer(text: string): void {
  // Outside the try, since this one may not throw at all, not even “Parsing failed”.
  parseUseDirective(text);
  try {
    parseCueToAST(text);
  } catch (error) {
    if (!(error instanceof Error && error.message === "Parsing failed"))
      throw new Error(text, { cause: error });
  }
}

/** The same numbers on every run, so that a failure can be seen again. */
function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    // The shift makes the 32 bits unsigned, so the quotient is at least 0 and below 1, fit to pick
    // from a list. Seed 1 gives 1103527590, about 0.257.
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return state / 2 ** 32;
  };
}
