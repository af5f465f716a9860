/** A map that knows how much it holds, in bytes. */
export class WeighedMap<Entry> extends Map<string, Entry> {
  bytes = 0;
  private readonly weigh: (entry: Entry, id: string) => number;

  constructor(
    weigh: (entry: Entry, id: string) => number,
    entries: Iterable<readonly [id: string, entry: Entry]> = [],
  ) {
    super();
    this.weigh = weigh;
    for (const [id, entry] of entries) this.set(id, entry);
  }

  override set(id: string, entry: Entry): this {
    this.bytes += this.growthBy(id, entry);
    return super.set(id, entry);
  }

  override delete(id: string): boolean {
    this.bytes -= this.weightOf(id);
    return super.delete(id);
  }

  override clear(): void {
    this.bytes = 0;
    super.clear();
  }

  /** How much more it would hold with this entry. */
  growthBy(id: string, entry: Entry): number {
    return this.weigh(entry, id) - this.weightOf(id);
  }

  weightOf(id: string): number {
    const known = this.get(id);
    return known === undefined ? 0 : this.weigh(known, id);
  }
}
