import { onProject } from "../state/projectLife.ts";

/**
 * How to end bindings that a cue's parameter has only one of, by owner key ("kind:uid:parameter"). A fresh scan of the score
 * binds the same keys again, and so replaces them in place of adding to them.
 */
const releases = new Map<string, () => void>();
onProject("opening", () => void releaseAllBindings());

/** Registers a binding under its owner; the answer ends it. */
export function ownBinding(owner: string, release: () => void): () => void {
  releases.set(owner, release);
  return () => {
    // By now the key may belong to a newer binding.
    if (releases.get(owner) === release) releases.delete(owner);
    release();
  };
}

/** Ends the binding of an owner; false when it has none. */
export function releaseBinding(owner: string): boolean {
  const release = releases.get(owner);
  if (!release) return false;
  releases.delete(owner);
  try {
    release();
  } catch (error) {
    console.warn("[bindParam] release failed:", error);
  }
  return true;
}

/** Answers how many there were. */
export function releaseAllBindings(): number {
  return [...releases.keys()].filter(releaseBinding).length;
}

export function ownedBindingCount(): number {
  return releases.size;
}
