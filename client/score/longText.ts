export interface TextChange {
  /** Offsets of what makes way. */
  readonly start: number;
  readonly end: number;
  readonly now: string;
}

/** A text that is changed often and read seldom. Writing a long one anew would hold up a score that plays. */
export interface LongText {
  read(): string;
  change(change: TextChange): LongText;
}

export function longText(text: string, changes: readonly TextChange[] = []): LongText {
  let [written, unwritten] = [text, changes];
  return {
    read() {
      written = unwritten.reduce(
        (before, { start, end, now }) => before.slice(0, start) + now + before.slice(end),
        written,
      );
      unwritten = [];
      return written;
    },
    change: (change) => longText(written, [...unwritten, change]),
  };
}
