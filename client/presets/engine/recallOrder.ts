/** Pages that meet the same cue say so within this time, in ms. */
const COPY_MS = 1000;

/** A recall, by this page or another. */
export interface Recalled {
  /** What it does, in one text. */
  readonly content: string;
  /** When it was meant, on the room's clock. */
  readonly at: number;
  /** A performer has done it. What a cue does, every page does by itself. */
  readonly own: boolean;
  readonly from: "here" | "room";
  /** The pads or groups that it moves. */
  readonly uids: readonly string[];
}

/**
 * Lets each recall move each pad once, and lets the later one have it, however their words crossed on the way: so all
 * pages end with the same.
 */
export function makeRecallOrder() {
  /** By cues, and met so far by this page alone, or by others alone. */
  let halfMet: Recalled[] = [];
  const lastAt = new Map<string, number>();

  return {
    /** The pads that it moves. None for one that has been followed already; null tells that from one that came too late. */
    admit(recalled: Recalled): readonly string[] | null {
      const { content, at, own, from, uids } = recalled;
      if (!own) {
        halfMet = halfMet.filter((other) => Math.abs(at - other.at) < COPY_MS);
        const twin = halfMet.find((other) => other.from !== from && other.content === content);
        if (twin) {
          halfMet.splice(halfMet.indexOf(twin), 1);
          return null;
        }
        halfMet.push(recalled);
      }
      const moved = uids.filter((uid) => at >= (lastAt.get(uid) ?? Number.NEGATIVE_INFINITY));
      for (const uid of moved) lastAt.set(uid, at);
      return moved;
    },

    forget(): void {
      lastAt.clear();
      halfMet = [];
    },

    /** The room's clock counts from elsewhere. */
    shift(ms: number): void {
      for (const [uid, at] of lastAt) lastAt.set(uid, at + ms);
      halfMet = halfMet.map((recalled) => ({ ...recalled, at: recalled.at + ms }));
    },
  };
}
