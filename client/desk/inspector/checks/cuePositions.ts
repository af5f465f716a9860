import { cuesIn } from "../../../parser/cueId.ts";

export interface CuePosition {
  readonly cue: string;
  /** Index of its first character in the text. */
  readonly start: number;
}

export function cuePositions(text: string): CuePosition[] {
  let from = 0;
  return cuesIn(text).map((cue) => {
    const start = text.indexOf(cue, from);
    from = start + cue.length;
    return { cue, start };
  });
}
