import type { CueAst } from "../parser/ast.ts";

/** What the cue engine and the sounds keep of an element whose cue sounds. */
export interface SoundState {
  /** The element's cues that sound, as they were last read. */
  sounds: CueAst[];
  /** The one that a click plays: the last that does not refuse with `click:0`. */
  clicked: CueAst | null;
  /** Raised when the cue's sound ends: voices that still wait for their turn then never start. */
  spread: number;
  /** Colour of the cue's waveform. */
  color: string | null;
}

const states = new WeakMap<Element, SoundState>();

export function soundStateOf(element: Element): SoundState {
  let state = states.get(element);
  if (!state) {
    state = { sounds: [], clicked: null, spread: 0, color: null };
    states.set(element, state);
  }
  return state;
}
