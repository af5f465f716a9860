/** Of two recalls, lets the later one have a pad, however their words crossed on the way: all pages end with the same. */
export function makeRecallOrder() {
  /** When each was last meant to move, on the room's clock. */
  const lastAt = new Map<string, number>();

  return {
    /** Of the pads or groups that a recall was to move at that moment, those that it does. */
    admit(uids: readonly string[], at: number): readonly string[] {
      const moved = uids.filter((uid) => at >= (lastAt.get(uid) ?? Number.NEGATIVE_INFINITY));
      for (const uid of moved) lastAt.set(uid, at);
      return moved;
    },

    forget: () => lastAt.clear(),

    /** The room's clock counts from elsewhere. */
    shift(ms: number): void {
      for (const [uid, at] of lastAt) lastAt.set(uid, at + ms);
    },
  };
}
