/** The file that a mounted drawing was read from. On the screen its macros have changed it since. */
export interface DrawingSource {
  /** Within the project's folder, as "score.svg" or "pages/intro.svg". */
  readonly file: string;
  readonly text: string;
}

const sources = new WeakMap<Element, DrawingSource>();

export function noteSource(drawing: Element, source: DrawingSource): void {
  sources.set(drawing, source);
}

export function sourceOf(drawing: Element | null): DrawingSource | null {
  return (drawing && sources.get(drawing)) ?? null;
}
