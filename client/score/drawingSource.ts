/** The file that a mounted drawing was read from. On the screen its macros have changed it since. */
export interface DrawingSource {
  /** Within the project's folder, as "score.svg" or "pages/intro.svg". */
  readonly file: string;
  readonly text: string;
  /**
   * What was made of the text's elements, in document order: the only way to know again those that have no id. The
   * lines that show how far sounds reach are left out, since they come and go while the drawing is shown.
   */
  readonly elements: readonly Element[];
}

const sources = new WeakMap<Element, DrawingSource>();

/** To be called before anything is changed in a drawing that has just been read. */
export function noteSource(drawing: Element, { file, text }: Omit<DrawingSource, "elements">): void {
  sources.set(drawing, { file, text, elements: elementsOf(drawing) });
}

/** The file holds another text now, and the drawing on the screen has followed. */
export function noteSavedText(
  drawing: Element,
  { file }: DrawingSource,
  text: string,
  elements: readonly Element[],
): DrawingSource {
  const source = { file, text, elements };
  sources.set(drawing, source);
  return source;
}

export function sourceOf(drawing: Element | null): DrawingSource | null {
  return (drawing && sources.get(drawing)) ?? null;
}

/** In the order in which `DrawingSource` holds them. */
export function elementsOf(drawing: Element): Element[] {
  return [drawing, ...drawing.querySelectorAll(":not([data-extent-for], [data-extent-for] *)")];
}
