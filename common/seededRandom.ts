/** The same text gives the same seed on every device. */
export function seedOf(text: string): number {
  let seed = 0;
  for (const char of text) seed = Math.imul(seed ^ char.codePointAt(0)!, 0x01000193) >>> 0;
  return seed;
}

/** Mulberry32: the same seed gives the same numbers from 0 up to 1 on every device. */
export function seededRandom(seed: number): () => number {
  let state = seed >>> 0 || 1;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Draws by name: each goes on where it was, alike on every device, until all begin anew. */
export class NamedDraws {
  private readonly draws = new Map<string, () => number>();

  of(name: string): () => number {
    const random = this.draws.get(name) ?? seededRandom(seedOf(name));
    this.draws.set(name, random);
    return random;
  }

  clear(): void {
    this.draws.clear();
  }
}
