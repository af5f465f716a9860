import type { CueSaved } from "./cueSaved.ts";

/** A cue that was saved in the page. A drawing program that has the older drawing open may write over it. */
export interface SavedCue {
  readonly cue: string;
  /** The texts that its element had before. */
  readonly former: readonly string[];
}

/** By the key of their element. */
export type SavedCues = Readonly<Record<string, SavedCue>>;

export function withSavedCue(cues: SavedCues, { key, before, after: cue }: CueSaved): SavedCues {
  const former = new Set([...(cues[key]?.former ?? []), before]);
  former.delete(cue);
  return { ...cues, [key]: { cue, former: [...former] } };
}

/** Whether an element has a text again that was replaced. One that is new was written on purpose. */
export function isWrittenOver({ former }: SavedCue, now: string | undefined): boolean {
  return now !== undefined && former.includes(now);
}
