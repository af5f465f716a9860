import { type LongText, longText, type TextChange } from "./longText.ts";

/** The file that a mounted drawing was read from. On the screen its macros have changed it since. */
export interface DrawingSource {
  /** Within the project's folder, as "score.svg" or "pages/intro.svg". */
  readonly file: string;
  readonly text: string;
  /**
   * What was made of the text's elements, in document order: by which those are known again that have no id. The
   * lines that show how far sounds reach are left out, since they come and go while the drawing is shown.
   */
  readonly elements: readonly Element[];
}

const sources = new WeakMap<Element, DrawingSource>();
const texts = new WeakMap<DrawingSource, LongText>();

/** To be called before anything is changed in a drawing that has just been read. */
export function noteSource(drawing: Element, { file, text }: Omit<DrawingSource, "elements">): void {
  note(drawing, file, longText(text), elementsOf(drawing));
}

/** The file's text has been changed at one place, and the drawing on the screen has followed. */
export function noteSavedText(
  drawing: Element,
  before: DrawingSource,
  change: TextChange,
  elements: readonly Element[],
): DrawingSource {
  return note(drawing, before.file, texts.get(before)!.change(change), elements);
}

function note(drawing: Element, file: string, text: LongText, elements: readonly Element[]): DrawingSource {
  const source: DrawingSource = {
    file,
    elements,
    get text() {
      return text.read();
    },
  };
  sources.set(drawing, source);
  texts.set(source, text);
  return source;
}

export function sourceOf(drawing: Element | null): DrawingSource | null {
  return (drawing && sources.get(drawing)) ?? null;
}

/** In the order in which `DrawingSource` holds them. */
export function elementsOf(drawing: Element): Element[] {
  const all = [drawing, ...drawing.querySelectorAll("*")];
  // Most drawings have no such line, and to look around every element of a large one takes long.
  const hasLines = drawing.querySelector("[data-extent-for]") !== null;
  return hasLines ? all.filter((element) => !element.closest("[data-extent-for]")) : all;
}
