import { REMEMBERED } from "../../limits.ts";

interface Kept<Value> {
  readonly value: Value;
  readonly bytes: number;
  /** The device that has named it first. */
  readonly by: string;
}

/** Bytes that each name takes beside its texts. */
const EACH = 100;

/**
 * What the room remembers by names that its pages choose. Once that is too much, whichever device fills the most of it loses
 * what it has named first, and the others lose nothing.
 */
export class RoomMemory<Value> {
  private readonly kept = new Map<string, Kept<Value>>();
  /** Bytes, by device. */
  private readonly shares = new Map<string, number>();
  private bytes = 0;
  private readonly weighed: (value: Value) => unknown;

  /** `weighed`: what of a value counts, if not all. */
  constructor(weighed = (value: Value): unknown => value) {
    this.weighed = weighed;
  }

  get(name: string): Value | undefined {
    return this.kept.get(name)?.value;
  }

  *[Symbol.iterator](): Generator<[name: string, value: Value]> {
    for (const [name, { value }] of this.kept) yield [name, value];
  }

  /** Answers false if that is too much, and something that this device has said was forgotten for it. */
  set(name: string, value: Value, device: string): boolean {
    const { by = device, bytes: before = 0 } = this.kept.get(name) ?? {};
    const bytes = EACH + name.length + JSON.stringify(this.weighed(value)).length;
    this.kept.set(name, { value, bytes, by });
    this.weigh(by, bytes - before);
    let isWhole = true;
    while (this.bytes > REMEMBERED) isWhole = this.makeRoom() !== device && isWhole;
    return isWhole;
  }

  /** For what the room itself finds out about a name that it knows. */
  change(name: string, value: Value): void {
    const known = this.kept.get(name);
    if (known) this.set(name, value, known.by);
  }

  delete(name: string): void {
    const known = this.kept.get(name);
    if (!known) return;
    this.kept.delete(name);
    this.weigh(known.by, -known.bytes);
  }

  clear(): void {
    this.kept.clear();
    this.shares.clear();
    this.bytes = 0;
  }

  private weigh(device: string, bytes: number): void {
    this.bytes += bytes;
    const share = (this.shares.get(device) ?? 0) + bytes;
    if (share > 0) this.shares.set(device, share);
    else this.shares.delete(device);
  }

  /** Forgets something. Answers the device that had said it. */
  private makeRoom(): string | undefined {
    const [greedy] = [...this.shares].reduce((most, next) => (next[1] > most[1] ? next : most), ["", 0]);
    for (const [name, { by }] of this.kept) {
      if (by !== greedy) continue;
      this.delete(name);
      break;
    }
    return greedy;
  }
}
