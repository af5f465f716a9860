/*
 * Pins down which tree a written cue gives, which texts are refused and what the log says about
 * them. A table of texts and trees comes first, with small builders for the parts that recur in
 * those trees; the tests after it look at kinds, refusals, messages and `use()`. The parser's
 * store of readings outlasts a single test, so a test that waits for a warning needs a text that
 * has not been read before.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { parseCueToAST, parseUseDirective } from "./parseCue.ts";
import { CueParseError } from "./tokenReader.ts";

// A refused text is logged before it throws, and these spies keep that out of the output. Each
// test gets new ones, so the last claim that nothing was logged does not depend on what earlier
// tests have caused.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

/** The arguments of a tree, as `args` keeps them. */
function args(...pairs: [string, unknown][]) {
  // Pairs stay a list because order and repetition are part of the tree: uid:a, uid:b leaves two
  // entries, where a nested synth() keeps the last `wave` alone.
  return pairs.map(([type, value]) => ({ type, value }));
}

const call = (name: string, ...values: unknown[]) => ({ type: "funcCall", name, args: values });
/**
 * Infinity stands for a written `inf` and for a missing count alike: Pseq(5) is the value 5
 * without end, Pseq(1, 2) the value 1 twice. Pages differ, since their tree keeps the word "inf"
 * and takes a missing count as 1.
 */
const pattern = (name: string, values: unknown[], repeats = Infinity) => ({
  type: "pattern",
  name,
  values,
  repeats,
});
const page = (value: unknown) => ({ type: "Literal", value });
/**
 * Has no `value`, so each case states its own. Written fields such as `dur` have to come after the
 * spread, which would otherwise set them back to null.
 */
const speed = { add: null, dur: null, ease: null, uid: null, loop: null, revtrig: null };
/**
 * What an audio cue has without being told. The expected `params` repeat none of it, so a default
 * that slipped in among the written parameters would fail the case.
 */
const audio = { amp: 1, loop: 1, fadeIn: 0, fadeOut: 0, toggle: false };

// Many rules show only in the detail of a row. A named value wins over the one written first:
// speed(1.5, value:2) gives 2. In a message the quotes decide, so e:"12" becomes the number 12 and
// f:'12' stays text, and a word among the arguments turns to null: foo(1, bar) gives [1, null]. A
// button's label is kept in `opt` as well when it follows the trigger, but not when it comes
// before.
test.each<[string, object]>([
  // Values
  [
    `text(msg:"a, b", one:'it', size:45x24, x:3, axis:x, amp:.5, at:-2, on:true, tone:~C#3-25, sharp:C#3, span:2-5)`,
    {
      type: "cueText",
      args: args(
        ["msg", "a, b"],
        ["one", "it"],
        ["size", "45x24"],
        ["x", 3],
        ["axis", "x"],
        ["amp", 0.5],
        ["at", -2],
        ["on", true],
        ["tone", "~C#3-25"],
        ["sharp", "C#3"],
        ["span", "2-5"],
      ),
    },
  ],
  [
    "cue:synth(env:{a:0.1, b:[1, [2]]}, color:#ff8800aa, path:sfx/rain, osc:1, n:inf, uid:a, uid:b,)",
    {
      type: "cueSynth",
      args: args(
        ["env", { a: 0.1, b: [1, [2]] }],
        ["color", "#ff8800aa"],
        ["path", "sfx/rain"],
        ["osc", 1],
        ["n", "inf"],
        ["uid", "a"],
        ["uid", "b"],
      ),
    },
  ],
  [
    "ext(a:rand(x, 1, 2, 3), b:rand([1, 2, 3]), c:now(), d:midi(60), e:in(1.05))",
    {
      type: "cueExt",
      args: args(
        ["a", call("rand", 1, 2)],
        ["b", call("rand", [1, 2, 3])],
        ["c", call("now")],
        ["d", call("midi", 60)],
        ["e", call("in", 1.05)],
      ),
    },
  ],
  // Patterns: a last number is the count
  [
    "synth(a:Pseq(1, 2), b:Pseq(5), c:Pseq([~C4, 2], (3), inf), d:Prand(~C4, Pshuf(~E4, hrand(1, 2)), 3))",
    {
      type: "cueSynth",
      args: args(
        ["a", pattern("Pseq", [1], 2)],
        ["b", pattern("Pseq", [5])],
        ["c", pattern("Pseq", [["~C4", 2], null])],
        ["d", pattern("Prand", ["~C4", pattern("Pshuf", ["~E4", call("hrand", 1, 2)])], 3)],
      ),
    },
  ],
  [
    "synth(p:Pseq(synth(wave:saw, amp:follow(a.t), wave:sine), synth(), intro:4))",
    {
      type: "cueSynth",
      args: args([
        "p",
        pattern("Pseq", [
          {
            type: "synthConfig",
            args: { wave: "sine", amp: { type: "signalRef", source: "a", channel: "t" } },
          },
          { type: "synthConfig", args: {} },
          { page: "intro", dur: 4 },
        ]),
      ]),
    },
  ],
  // Animations: a value may come first
  ["rotate(90 dur:2)", { type: "cueRotate", args: args(["values", 90], ["dur", 2]) }],
  [
    "colour (#f00, to:[#00f, red])",
    { type: "cueColor", args: args(["values", "#f00"], ["to", ["#00f", "red"]]) },
  ],
  ["scale(x:[1, 2], uid:fade)", { type: "cueScale", args: args(["x", [1, 2]], ["uid", "fade"]) }],
  ["ext(on:stop, nextOn:play)", { type: "cueExt", args: args(["on", "stop"], ["nextOn", "play"]) }],
  ["scaleXY(values:Prand(1, 2))", { type: "cueScale", args: args(["values", pattern("Prand", [1], 2)]) }],
  [
    "trans(midi:cc64@1, trig:midi, if:'a.t<3')",
    {
      type: "cueTrans",
      args: args(["midi", "cc64@1"], ["trig", "midi"], ["if", { signal: "a.t", op: "<", threshold: 3 }]),
    },
  ],
  ["o2p(path:ring, trig:osc)", { type: "cueO2P", args: args(["path", "ring"], ["trig", "osc"]) }],
  [
    "fade(mode:stop, trig:osc, oscAddr:/go, dur:follow(a.b), if:'a.b>1')",
    {
      type: "cueFade",
      args: args(
        ["mode", "stop"],
        ["trig", "osc"],
        ["oscAddr", "/go"],
        ["dur", { type: "signalRef", source: "a", channel: "b" }],
        ["if", "a.b>1"],
      ),
    },
  ],
  // Live values and conditions
  [
    "display(v:map(fader.vel, 0, 500, 0, 100), trig:fader1.t > 0.7, if:fader1.t)",
    {
      type: "cueDisplay",
      args: args(
        ["v", { type: "signalRef", source: "fader", channel: "vel", inRange: [0, 500], range: [0, 100] }],
        ["trig", "fader1.t > 0.7"],
        ["if", { signal: "fader1.t", op: null, threshold: 0 }],
      ),
    },
  ],
  // Nested cues
  [
    "ui('#panel' opacity:0.5, trigger:stop, trigger:cue:audio(src:a.wav))",
    {
      type: "cueUi",
      args: args(["selector", "#panel"], ["opacity", 0.5]),
      triggerAst: { type: "cueAudio", ...audio, src: "a.wav", uid: "a.wav", params: { src: "a.wav" } },
    },
  ],
  ["ui(trigger:5)", { type: "cueUi", args: args(["trigger", 5]) }],
  [
    "button(label:'Go', trigger:nav(page3), tooltip:'open \"it\"', style(color:red, size:2))",
    {
      type: "cueButton",
      label: "Go",
      triggerAst: { type: "cueNav", action: "page3", target: null, uid: "page3", params: {} },
      opt: { tooltip: 'open "it"', style: { color: "red", size: 2 } },
    },
  ],
  [
    "button(trigger:stop, label:'End')",
    { type: "cueButton", label: "End", triggerAst: { type: "cueStop", uid: null }, opt: { label: "End" } },
  ],
  [
    "button(trigger:osc(addr:/x), mode:overlay)",
    {
      type: "cueButton",
      label: "",
      triggerAst: { type: "cueOsc", uid: null, args: args(["addr", "/x"], ["mode", "overlay"]) },
      opt: {},
    },
  ],
  [
    "button(trigger:osc(addr:/x), tooltip:'ring', style(color:red))",
    {
      type: "cueButton",
      label: "",
      triggerAst: { type: "cueOsc", uid: null, args: args(["addr", "/x"]) },
      opt: { tooltip: "ring", style: { color: "red" } },
    },
  ],
  // Messages
  [
    `osc(addr:/x, a:midi(60), b:deg(3, 4), c:foo(1, bar), d:Rand(1, 2), e:"12", f:'12', g:[1]), h:inf`,
    {
      type: "cueOsc",
      args: args(
        ["addr", "/x"],
        ["a", { type: "midi", value: 60 }],
        ["b", { type: "deg", degree: 3, octave: 4 }],
        ["c", { type: "func", name: "foo", args: [1, null] }],
        ["d", { type: "rand", min: 1, max: 2 }],
        ["e", 12],
        ["f", "12"],
        ["g", null],
        ["h", "inf"],
      ),
    },
  ],
  // The playhead
  [
    "nav(jump@A, uid:'navA', gap:0.5, list:[1])",
    { type: "cueNav", action: "jump", target: "A", uid: "navA", params: { uid: "navA", gap: "0.5" } },
  ],
  ["nav(scroll@B)", { type: "cueNav", action: "scroll", target: "B", uid: "scroll@B", params: {} }],
  ["speed()", { type: "cueSpeed", value: null, ...speed }],
  ["speed(1.5, value:2, dur:BB)", { type: "cueSpeed", ...speed, value: 2, dur: "edge" }],
  [
    "speed(multiplier:-.5, dur:6, easing:linear)",
    { type: "cueSpeed", ...speed, value: -0.5, dur: 6, ease: "linear" },
  ],
  ["pause(5)", { type: "cuePause", dur: 5, count: false, next: null }],
  ["pause(dur:12, count:true, next:'nav(B)')", { type: "cuePause", dur: 12, count: true, next: "nav(B)" }],
  ["pause(dur:4, count:yes, next:bell)", { type: "cuePause", dur: 4, count: false, next: "bell" }],
  ["pin(30, edge:start, opacity:.5, color:red)", { type: "cuePin", dur: 30, edge: "start", opacity: ".5" }],
  ["pin(release:'box', glide:2)", { type: "cuePin", dur: null, release: "box", glide: 2 }],
  ["stop", { type: "cueStop" }],
  ["stop(type:x, uid:s1, fade:2)", { type: "cueStop", uid: "s1", fade: 2 }],
  // Pages: a count of 1 when none is written
  ["page(page1)", { type: "cuePage", pattern: page("page1"), onCompletion: null }],
  ["page(x)", { type: "cuePage", pattern: page("x"), onCompletion: null }],
  [
    "page(Pseq([p1, p2:3], inf), skip:1, after:nav(scroll@B), after:nav(A))",
    {
      type: "cuePage",
      pattern: { type: "Pseq", list: [page("p1"), page({ page: "p2", dur: 3 })], repeats: "inf" },
      onCompletion: { control: "nav", arg: "scroll", target: "B" },
    },
  ],
  [
    "page(Pseq(a, Prand(b, (c)), #f00, 3), after:home)",
    {
      type: "cuePage",
      pattern: {
        type: "Pseq",
        list: [page("a"), { type: "Prand", list: [page("b"), page("c")], repeats: 1 }, page(null)],
        repeats: 3,
      },
      onCompletion: null,
    },
  ],
  // Files
  [
    "audio(src:a.wav, fade:2, fadeOut:5, speed:Rand(0.5, x), if:a.t>1)",
    {
      type: "cueAudio",
      ...audio,
      src: "a.wav",
      uid: "a.wav",
      fadeIn: 2,
      fadeOut: 5,
      params: {
        src: "a.wav",
        fade: 2,
        fadeOut: 5,
        speed: call("rand", 0.5, null),
        if: { signal: "a.t", op: ">", threshold: 1 },
      },
    },
  ],
  [
    "audioImpulse(path:rain, rate:4)",
    {
      type: "cueAudioImpulse",
      path: "rain",
      format: "wav",
      mode: "shuffle",
      rate: 4,
      jitter: 0,
      lifetime: "region",
      params: { path: "rain", rate: 4 },
    },
  ],
  [
    `video(file:"my clip.webm", title:'x', size:640x360, loop:1, opacity:follow(a.t, 0, 1))`,
    {
      type: "cueVideo",
      params: {
        file: "my clip.webm",
        title: "x",
        size: "640x360",
        loop: 1,
        opacity: { type: "signalRef", source: "a", channel: "t", range: [0, 1] },
      },
    },
  ],
  [
    "text(uid:cue1, group:audio-1, xoffset:10, next:cue-2, axis:x, size:640 x360)",
    {
      type: "cueText",
      args: args(
        ["uid", "cue1"],
        ["group", "audio-1"],
        ["xoffset", 10],
        ["next", "cue-2"],
        ["axis", "x"],
        ["size", "640x360"],
      ),
    },
  ],
  ["notation(pitch:~A4, color:red)", { type: "cueNotation", params: { pitch: "~A4", color: "red" } }],
  // Copies made in a drawing editor
  ["ui(uid:foo, click:1)-2", { type: "cueUi", args: args(["uid", "foo"], ["click", 1]) }],
])("%s", (text, tree) => {
  // `toEqual` takes an undefined field for a missing one, so the audioImpulse row need not mention
  // `glob` or `group`. Null is not forgiven that way, which is why trigger:stop has to show a
  // `uid` of null while `stop` alone shows none.
  expect(parseCueToAST(text)).toEqual(tree);
});

test("every cue name gives its kind", () => {
  // The two lists are joined and split into sixteen names. Should one of them give null, `?.`
  // turns its kind into undefined, and the comparison below fails with that name.
  const kinds = Object.fromEntries(
    [
      "adc random stopwatch zoom draw image metro metronome oscOut midi oscCtrl oscCtrlNode controlXY",
      "audioPool text ext",
    ]
      .join(" ")
      .split(" ")
      .map((name) => [name, parseCueToAST(`${name}(uid:a)`)?.type]),
  );
  expect(kinds).toEqual({
    adc: "cueAdc",
    random: "cueRandom",
    stopwatch: "cueStopwatch",
    zoom: "cueZoom",
    draw: "cueDraw",
    image: "cueImage",
    metro: "cueMetronome",
    metronome: "cueMetronome",
    oscOut: "cueOscOut",
    midi: "cueMidi",
    oscCtrl: "oscCtrl",
    oscCtrlNode: "oscCtrlNode",
    controlXY: "cueControlXY",
    audioPool: "cueAudioPool",
    text: "cueText",
    ext: "cueExt",
  });
});

test("refuses what is not exactly one cue", () => {
  // Several are one step away from a text that the table accepts. A bare value may open rotate()
  // but not follow a named one; pause(5) is read, but not with count:true behind it; 2-5 is a
  // value, but not inside a list. The copy number in ui(uid:foo)-2 comes off only at the very end
  // of the text, so the space after it is enough for a refusal.
  const refused = [
    "",
    "foo(1)",
    "Text(a:1)",
    "speedy(1)",
    "audio(src:a) text(value:b)",
    "audio(src:a",
    "ui(uid:foo)-2 ",
    "text(a:1,,)",
    "text(a:[2-5])",
    "text(a:{b:{c:1}})",
    "text(a:{b:1,})",
    "text(a:f(1,))",
    "text(a:Pseq())",
    "text(a:Pseq([]))",
    "text(a:Pseq('b'))",
    "adc(a:1,)",
    "stop(uid:s1,)",
    "rotate()",
    "rotate(dur:2, 360)",
    "rotate(x:10)",
    "fade(mode:out, target:#fff)",
    "video(file:a.mp4, loop:true)",
    "pause()",
    "pause(5, count:true)",
    "pin()",
    "nav(page:3)",
    "page()",
    "page(a,)",
    "button(label:'Go')",
    "button(trigger:stop, style(color:red), mode:a)",
    "ui(trigger:foo)",
  ];
  expect(refused.filter((text) => !isRefused(text))).toEqual([]);
});

test("says what it did not understand and where", () => {
  // Hands back the explanation, as the error's own message is the same "Parsing failed" each time.
  // Null means that the text was read or that something else broke, and no expectation below
  // accepts it.
  const problemOf = (text: string) => {
    try {
      parseCueToAST(text);
    } catch (error) {
      if (error instanceof CueParseError) return error.explanation;
    }
    return null;
  };
  // Places count from 1: the comma has offset 9 and is character 10, and the mark goes right
  // before it.
  expect(problemOf("text(uid:, a:2)")).toBe('expected a value, found ",", at character 10: text(uid:▸, a:2)');
  expect(problemOf("rotate(90, dur:2")).toBe(
    'expected "," or ")", found the end, at character 17: rotate(90, dur:2▸',
  );
  // Reading stops further on, but the curly quote at offset 11 was dropped before that place, so
  // it is reported as the cause instead of the spot where the reader gave up.
  expect(problemOf("text(value:“hello world”)")).toBe(
    "“ can only stand between plain quotes, \" or ', at character 12: text(value:▸“hello world”)",
  );
  expect(console.error).toHaveBeenCalledWith("[CueDSL] ❌ Parse errors:", expect.stringContaining("▸,"));
});

test("passes over characters that mean nothing, and says so", () => {
  expect(parseCueToAST("text(msg:hi;)")).toEqual({ type: "cueText", args: args(["msg", "hi"]) });
  expect(console.warn).toHaveBeenCalledWith(expect.any(String), "at character 12: text(msg:hi▸;)");
});

test("reads a text once", () => {
  // `toBe` asks for the same object, not an equal one. Callers share the tree, so a change made by
  // one would reach the others. Refused texts are not stored and are read and logged anew each
  // time.
  expect(parseCueToAST("text(value:once)")).toBe(parseCueToAST("text(value:once)"));
});

test("leaves use() to the directive reader, which never complains", () => {
  expect(parseCueToAST("  use(blocks)")).toBeNull();
  // Blanks around the directive and the copy number -3 go first; then Prand(0,1,2) is read as 0
  // and 1 with a count of 2.
  expect(parseUseDirective(" use(path:blocks, index:Prand(0,1,2))-3")).toEqual({
    type: "cueUse",
    args: args(["path", "blocks"], ["index", pattern("Prand", [0, 1], 2)]),
  });
  // Different ways lead to the same null: the dropped semicolon, the error for the missing value,
  // a first token that is not `use`, and no token at all.
  for (const text of ["use(path:a;b)", "use(path:)", "text(a:1)", "reuse(a:1)", ""])
    expect(parseUseDirective(text)).toBeNull();
  expect(console.error).not.toHaveBeenCalled();
});

function isRefused(text: string): boolean {
  try {
    parseCueToAST(text);
    return false;
  } catch (error) {
    // A TypeError or the like does not count as a refusal, so a crash in the parser shows up among
    // the texts that got through.
    return error instanceof Error && error.message === "Parsing failed";
  }
}
