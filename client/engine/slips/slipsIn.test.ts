/*
 * Checks what a composer is told about a cue that reads well but holds something without effect.
 * Each row hands one cue text to slipsIn, with no drawing behind it, and lists the slips expected
 * in return. Rows that list none matter as much: they guard valid spellings, older ones among
 * them, against false alarms.
 */
import { expect, test } from "vitest";
import { slipsIn } from "./slipsIn.ts";

// The number is the slip's index in the cue: in the first row `frq` stands at 6, after `synth(`,
// and `dru` at 15. An unknown parameter is marked at its key, a wrong word at its value, and a
// missing parameter at 0, for the whole cue. In `scale(Pseq(1, 2, 440))` the last number exceeds
// the 32 rounds that are believed, so the slip points at 440, index 17. `fadein` leads to `in` by
// its ending, since words of two letters are too short for the search by likeness.
test.each<[cue: string, ...slips: [at: number, said: string][]]>([
  ["synth(frq:440, dru:1)", [6, "“frq” has no effect. Do you mean “freq”?"], [15, "“dur”?"]],
  ["rotate(90, duration:2, sync:0, toggleState:[a, b])", [11, "“dur”?"], [31, "“toggleStates”?"]],
  ["synth(uid:x, freq:440, loudness:1)", [23, "“loudness” has no effect. synth knows nothing of that name."]],
  ["display(dev:follow(fader1.t), dec:0)"],
  ["synth(uid:x, trig:playhed)", [18, "“playhead”?"]],
  ["fade(mode:fadein)", [10, "“fadein” means nothing to “mode”. Do you mean “in”?"]],
  ["fade(mode:PulseSlow, ease:easeInOutSine)"],
  ["rotate(init:armd, ease:easeout)", [12, "“armed”?"], [23, "“easeOut”?"]],
  ["rotate(init:fadein(2), ease:in(1.05), dur:rand(1, 2))"],
  [
    "trans(to:[a, [900, 300], scatter(3)], mode:pingpong)",
    [43, "“pingpong” means nothing to “mode”, which takes once, loop or alternate."],
  ],
  [
    "text(content:moon)",
    [0, "Without “pick”, “cycle”, “shuffle”, “scroll”, “ticker” or “reveal”, text"],
    [5, "“content” has no effect."],
  ],
  ["trans(dur:2)", [0, "Without “to”, trans(…) does nothing."]],
  [
    "osc(addr:a, pitch:{low:1})",
    [12, "“pitch:{low:1}” means nothing to “pitch”, which takes y, midi(…), hz(…), deg(…) or a number."],
  ],
  [
    "synth(freq:Pseq([~C4, ~E4], ~r, inf), env:{a:1, dcay:2}, delay:{time:soon})",
    [48, "“decay”?"],
    [69, "“soon” means nothing to “time”, which takes seconds, such as 2 or 0.5."],
  ],
  ["button(label:'Go', trigger:fade(mode:outt))", [37, "“out”?"]],
  ["button(name:'Go', trigger:nav(B), style(colour:red, size:20))", [40, "“color”?"]],
  ['image(path:moons, index:"rand(0, 5)", trig:none)'],
  ["image(path:moons, index:irnd(0, 5), trig:click)", [18, "“irnd(…)” means"], [41, "“click” means"]],
  ["video(file:sea, size:640x360, in:rand([1, 5]))"],
  ["video(file:sea, size:huge)", [21, "fs, a number of pixels or a size such as 640x360"]],
  ["ui(action:controlXYSequence, seq:tide, loop:3)"],
  ["ui('#playhead' opacity:0.3)"],
  ["ui(uid:wheel, opacity:0.3)", [14, "“opacity” does nothing without “selector”."]],
  ["rotate(if:fader1.t>0.5, dur:follow(fader1.t, 1, 9), trig:boat, midi:cc64@1)"],
  ["scale(Pseq(1, 2, 440))", [17, "440 is never heard"]],
  ["rotate([0, 90], osc:100, dur:'rand(1,3)', toggleColors:'none, #client')"],
  ["o2p(path:way, osc:True, rotdir:0.5, group:mix, target:vol, toggle:'0, 0.8')"],
  ["o2p(path:way, next:'stop()')", [14, "“next” does nothing without “nextOn”."]],
  ["trans(to:[a, Scatter(3), SCATTER], osc:50)"],
  ["scale(sx:follow(fader1.t), sy:1)"],
  ["scale(sx:2)", [9, "“2” means nothing to “sx”, which takes follow(…)."]],
  ["fade(sync:false, osc:2)"],
  ["pin(viewport:center, size:'15%', engage:playhead)"],
  ["speed(value:follow(fader1.t, 1, 2))", [6, "“follow(…)” means nothing to “value”"]],
  [
    "synth(freq:follow(fader1.t), filter:{freq:follow(fader1.t)})",
    [37, "“follow(…)” means nothing to “freq”"],
  ],
  ["color([rgb(255, 0, 0), rand([red, gold])], dur:irnd(1, 3))", [6, "“rand(…)”"], [43, "“irnd(…)”"]],
])("%s", (cue, ...slips) => {
  // The whole list is compared, so an extra slip, a lost one or another order fails the row. Of
  // the message only a part has to match, which keeps the rows short.
  expect(slipsIn(cue)).toEqual(slips.map(([at, said]) => ({ at, text: expect.stringContaining(said) })));
});
