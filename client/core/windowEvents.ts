/** Tells extensions and score scripts of something under an event name of the window. */
export function announce(name: string, detail?: unknown): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Something that happens on this page. */
export interface PageEvent<Detail> {
  /** For the page's own code; the answer ends it. */
  readonly on: (listener: (detail: Detail) => void) => () => void;
  readonly tell: (detail: Detail) => void;
}

/** Score scripts hear of it under its name, and what one of them announces so is heard by the page as well. */
export function makePageEvent<Detail = void>(name: string): PageEvent<Detail> {
  return {
    on(listener) {
      // What a script sends is checked by nobody.
      const hear = (event: Event) => listener((event as CustomEvent<Detail>).detail);
      addEventListener(name, hear);
      return () => removeEventListener(name, hear);
    },
    tell: (detail) => announce(name, detail),
  };
}
