/** How a preset is recalled, as cues, scripts and fields write it. All of it may be left out. */
export interface RecallOptions {
  /** Seconds; 0 or less is at once. */
  readonly dur?: unknown;
  readonly ease?: unknown;
  /** Only these move. */
  readonly handles?: readonly unknown[] | undefined;
  /** The room has said it, and is not told. */
  readonly _remote?: boolean | undefined;
}

export interface PlayOptions extends RecallOptions {
  readonly loop?: unknown;
  /** Twice as fast is 2. */
  readonly speed?: unknown;
}
