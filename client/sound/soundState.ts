import type { CueAst } from "../parser/ast.ts";

/** What the cue engine and the sounds keep of an element whose cue sounds. */
export interface SoundState {
  /** The element's cues that sound, as they were last read. */
  sounds: CueAst[];
  /** The one that a click plays: the last that does not refuse with `click:0`. */
  clicked: CueAst | null;
  /** Raised when the cue's sound ends: voices that still wait for their turn then never start. */
  spread: number;
  /** Uid of a synth that has neither a name nor an id to take one from. */
  autoUid: string | null;
  /** Colour of the cue's waveform. */
  color: string | null;
  /**
   * Width of the region in which the cue sounds, in units of the element's parent. 0 when the element alone is
   * the region, null while nobody has read the cue.
   */
  extent: number | null;
}

const states = new WeakMap<Element, SoundState>();

export function soundStateOf(element: Element): SoundState {
  let state = states.get(element);
  if (!state) {
    state = { sounds: [], clicked: null, spread: 0, autoUid: null, color: null, extent: null };
    states.set(element, state);
  }
  return state;
}
