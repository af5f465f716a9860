/** Parameters that several kinds of cue have in common. */
const animation = {
  uid: "A name of your own, by which signals and messages find the element.",
  trig: "`auto` (the usual): it moves as soon as the score is open. `playhead`: when the playhead meets it. `click`: at a touch, or when the playhead meets it, whichever comes first; for a touch alone, write `init:armed`. Or the name of an object that starts it by passing over it.",
  midi: "With `init:armed, trig:midi`: the key or pedal that starts and pauses it, such as `note60` or `cc64`.",
  tdelay: "Seconds to wait before it starts.",
  if: "It only starts while this is true: `if:fader1.t>0.5`.",
  init: "How it waits: `show`, `hide`, `ghost` (faint), `fadein(2)` (appears in 2 seconds), or `armed`: [performers start it](../hands/).",
  sync: "`false`: each screen moves it for itself. Otherwise all of them keep it in step, unless its values are random.",
  osc: "`1`: its position goes out as OSC.",
  oscaddr: "The OSC address for that.",
};

/** What the playhead enters from either side. */
const entered = {
  uid: "A name of your own, by which other cues, signals and messages find this one.",
  trig: "What starts it in place of the playhead: `manual` (only another cue does), a signal such as `fader1.t>0.7`, or the name of an object that passes over the element.",
  click: "`1`: a touch starts it as well.",
  tdelay: "Seconds to wait before it starts.",
  if: "It only starts while this is true: `if:fader1.t>0.5`.",
  once: "`1`: a signal or an object starts it a single time.",
  pin: "Seconds that its shape then stays at the playhead, while the score moves on.",
};

/**
 * Each kind of cue gets a plain object that leads from a parameter's name to its text in Markdown.
 * In `every` and `toggled` the shared texts are spread first, so that what follows wins:
 * `every.click` replaces the text of `entered.click` but keeps its place, third after `uid` and
 * `trig`, while `revtrig` and the toggle parameters come at the end. A changed text in `entered`
 * thus reaches `every` too, except for `click`. `sound` spreads nothing: its `tdelay` and `if` are
 * written out and have to be changed by hand along with the others.
 */
export default {
  entered,
  every: {
    ...entered,
    click: "`1`: a touch starts it, and the playhead does not.",
    revtrig:
      "What it does while the score runs backwards: `1` starts it as the playhead comes back to the end of the shape, `2` at the beginning. Left out, it is passed over.",
  },
  animation,
  /** What performers can also switch by two taps. */
  toggled: {
    ...animation,
    oscToggle: "`1`: two taps switch its OSC on and off.",
    toggleStates: "Names of states. Two taps [lead from one to the next](../hands/).",
    toggleColors:
      "With `o2p`: the colour of each state. `none` has none, `'#client'` is that of the performer.",
    onToggle:
      "The cue, in quotes, that each new state starts. `$state` is its number, `$stateName` its name.",
  },
  sound: {
    uid: "A name of your own. `stop(uid:NAME)` ends the sound that bears it.",
    playback:
      "Only the device of this name plays it, or those of a list: `[left, right]`. A device whose name is none of the project's plays everything.",
    click: "`0`: touching it does nothing.",
    extent:
      "How far the sound reaches beyond its shape, counted from the left edge of the shape in units of the drawing. A dotted line shows it.",
    tdelay: "Seconds to wait before it starts.",
    if: "It only starts while this is true: `if:fader1.t>0.5`.",
  },
};
