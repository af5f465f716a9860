/** Tells extensions and score scripts of something under an event name of the window. */
export function announce(name: string, detail?: unknown): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}
