import type { Scope } from "../../core/scope.ts";

/** What is drawn of a sound, and on what. */
export interface Picture {
  readonly uid: string;
  /** What carries the cue. */
  readonly element: Element;
  readonly target: Element;
  /** Ends with the element's cues, or earlier. */
  readonly scope: Scope;
}

/** Pictures by the uids of their sounds. Several elements may show sounds of one uid, each its own. */
export class Pictures<Kind extends Picture> {
  private readonly namesakes = new Map<string, Set<Kind>>();

  /** Until its scope ends. */
  add(picture: Kind): void {
    const { uid, scope } = picture;
    const others = this.namesakes.get(uid) ?? new Set();
    this.namesakes.set(uid, others.add(picture));
    scope.add(() => {
      others.delete(picture);
      if (others.size === 0) this.namesakes.delete(uid);
    });
  }

  /** The first of that uid. */
  get(uid: string): Kind | null {
    const [first = null] = this.namesakes.get(uid) ?? [];
    return first;
  }

  /** The one that an element shows on another, or on itself. */
  on(uid: string, element: Element, target: Element): Kind | null {
    const all = [...(this.namesakes.get(uid) ?? [])];
    return all.find((picture) => picture.element === element && picture.target === target) ?? null;
  }

  *[Symbol.iterator](): Iterator<Kind> {
    for (const all of this.namesakes.values()) yield* all;
  }
}
