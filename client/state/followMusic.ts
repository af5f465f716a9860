import { addShifts, type MusicShift, shiftBetween } from "../../common/drawing/musicShift.ts";
import { watchLayout } from "../core/frame.ts";
import { onMusicGone } from "./geometry.ts";

export interface FollowedMusic {
  /** Where the music is on this screen, by which all places of the list hold here; undefined while nobody has said so. */
  now(): MusicShift | undefined;
  /** The server's word on one save counts. Answers whether this screen has judged that otherwise. */
  hear(music: MusicShift): boolean;
  /** To be called for a list of another project. */
  forget(): void;
}

/**
 * Follows the music of one list: `goAlong` is called in the frame in which that stands elsewhere on this screen. `shown`
 * answers the save by which the list has its places here.
 */
export function followMusic(
  shown: () => number | undefined,
  goAlong: (shift: MusicShift) => void,
): FollowedMusic {
  let music: MusicShift | undefined;
  /** Where the music is in each save that this screen knows; 0 stands for a server that has yet to look at the score. */
  const known = new Map<number, MusicShift>();

  /** Where the music is in a save, or in the last one before it. */
  function find(save = Number.POSITIVE_INFINITY): MusicShift | undefined {
    const saves = [...known.keys()];
    return known.get(save) ?? known.get(saves.findLast((each) => each <= save) ?? saves[0] ?? save);
  }

  function follow(): void {
    const [before, now] = [music, find(shown())];
    music = now;
    const shift = before && now && before !== now && shiftBetween(before, now);
    if (shift) goAlong(shift);
  }

  watchLayout(() => void follow());
  onMusicGone((shift, before, saved) => {
    const was = find(before);
    // The server may have been faster.
    if (was && !known.has(saved)) known.set(saved, { ...addShifts(was, shift), saved });
  });

  return {
    now: () => music,
    hear(word) {
      const { saved, ...shift } = word;
      const own = saved && known.get(saved);
      known.delete(saved ?? 0);
      known.set(saved ?? 0, word);
      follow();
      return own ? shiftBetween(own, shift) !== null : false;
    },
    forget() {
      music = undefined;
      known.clear();
    },
  };
}
