import type { CueAst } from "../parser/ast.ts";

/** What the sounds keep of an element whose cue sounds. */
export interface SoundState {
  /** The cue that a click plays: the last of the element's that does not refuse with `click:0`. */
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
    state = { clicked: null, spread: 0, color: null };
    states.set(element, state);
  }
  return state;
}
