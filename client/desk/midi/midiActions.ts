import { cueTextOf } from "../../engine/cueText.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { readCues } from "../../engine/scanCues.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { perform } from "../actions/action.ts";
import { TRANSPORT } from "../actions/transport.ts";
import { pressKeyOf } from "../keys/globalKeys.ts";

export interface MidiAction {
  readonly label: string;
  /** Asked for as the action is learned. */
  readonly asks?: string;
  run(arg: string): void;
}

/** What a pedal or key can be taught, by the names that browsers remember. */
export const MIDI_ACTIONS: Readonly<Record<string, MidiAction>> = {
  playPause: { label: TRANSPORT.play.label, run: () => pressKeyOf(TRANSPORT.play) },
  pageDown: { label: "Next mark / turn page", run: () => pressKeyOf(TRANSPORT.next) },
  pageUp: { label: "Previous mark / back", run: () => pressKeyOf(TRANSPORT.previous) },
  // These two also move a device whose transport is locked.
  nextMark: { label: "Next rehearsal mark", run: () => perform(TRANSPORT.nextMark) },
  prevMark: { label: "Previous rehearsal mark", run: () => perform(TRANSPORT.previousMark) },
  cue: {
    label: "Fire cue by id…",
    asks: "Cue element id to fire (as in the SVG):",
    run: (id) => id && fireCuesOf(id),
  },
};

/** Fires the cues of an element by its id, as a click on it does. An id that no element has is read as a cue itself. */
function fireCuesOf(id: string): void {
  const name = CSS.escape(id);
  const element = document.querySelector(`#singlePage-content #${name}, #scoreContainer #${name}`);
  const text = element && cueTextOf(element);
  if (!element || !text) byHand(() => fireCue(id, { force: true }));
  else
    for (const { cue } of readCues(element, text, "midi"))
      byHand(() => fireCue(cue, { element, force: true }));
}
