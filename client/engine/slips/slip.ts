/** Something in a cue that does nothing, or not what its composer thinks. The cue plays all the same. */
export interface Slip {
  readonly text: string;
  /** Index of its first character in the cue. */
  readonly at: number;
}
