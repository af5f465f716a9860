/*
 * Times the cue parser against JSON.parse, so that the verdict rests on a ratio rather than on the
 * speed of the machine alone. Nine passes each build 5,000 new texts, parse them, write the trees
 * as JSON and time how long that takes to read back. The middle ratio decides; the middle time is
 * only shown.
 */
import { parseCueToAST } from "../client/parser/parseCue.ts";
import { type Measures, percentile } from "./measure.ts";

const LIMIT = 40;

/** Cues as scores hold them; "#" makes each text another one, since the parser remembers what it has read. */
const CUES = [
  "audio(src:hit#.wav, amp:0.8, pan:rand(-1, 1), fadeIn:0.2, uid:hit#)",
  "synth(uid:s#, freq:Pseq(~C4, ~E4, [~G4, ~B4], inf), env:{a:0.1, r:2}, amp:follow(fader1.t, 0, 1))",
  "rotate(values:Pxrand(90, 180, 270), dur:[1, 0.25, 2], mode:alt, uid:r#, osc:1)",
  "text(value:'phrase #, slowly', size:24, trig:playhead, if:fader1.t>0.7)",
  "page(Pseq([page#:4, page2:2], 3), after:nav(scroll@B#))",
  "speed(1.#, dur:edge)",
  "osc(addr:/velmora/voice/#, pitch:midi(60), amp:rand(0.1, 0.9))",
  "fade(mode:out, target:obj_#, dur:2)",
];

export const measures: Measures = async () => {
  const ratios: number[] = [];
  const seconds: number[] = [];
  for (let pass = 0; pass < 9; pass += 1) {
    // Numbers run on from pass to pass, 0 to 4999, then 5000 to 9999, so no text comes twice and
    // the parser's memory cannot shorten a later pass.
    const texts = Array.from({ length: 5000 }, (_, index) =>
      (CUES[index % CUES.length] ?? "").replaceAll("#", String(pass * 5000 + index)),
    );
    const [trees, parsing] = timed(() => texts.map(parseCueToAST));
    const json = JSON.stringify(trees);
    const [, reading] = timed(() => JSON.parse(json));
    ratios.push(parsing / reading);
    seconds.push(parsing / 1000);
  }
  // 80 ms of parsing against 2 ms of reading make 40, which still holds.
  const ratio = percentile(ratios, 0.5);
  return [
    {
      what: "parsing 5,000 cues",
      seen: `${percentile(seconds, 0.5).toFixed(3)} s, ${ratio.toFixed(1)} times JSON.parse of their trees`,
      limit: `${LIMIT} times`,
      holds: ratio <= LIMIT,
    },
  ];
};

/** The result and the milliseconds that it took. */
function timed<Result>(work: () => Result): [Result, number] {
  const start = performance.now();
  const result = work();
  return [result, performance.now() - start];
}
