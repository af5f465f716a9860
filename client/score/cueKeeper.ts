/**
 * The engine keeps what it knows of the elements that carry cues. When the macros of a drawing, or a page that turns,
 * change an element's cues, they ask it to follow.
 */
export interface CueKeeper {
  /** Ends and forgets what the element's own cues have begun. */
  readonly release: (element: Element) => void;
  /** Takes up every cue under the root, as after a mount. */
  readonly scan: (root: Element) => Promise<void>;
}

let keeper: CueKeeper | null = null;

export function setCueKeeper(next: CueKeeper): void {
  keeper = next;
}

export function releaseCues(element: Element): void {
  keeper?.release(element);
}

export async function takeUpCues(root: Element): Promise<void> {
  await keeper?.scan(root);
}
