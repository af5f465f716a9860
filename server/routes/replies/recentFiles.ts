import { readFile } from "node:fs/promises";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { isPacked, readUnpacked } from "../../projects/score/packedDrawing.ts";

const compress = promisify(gzip);

/** Larger files are streamed from the disk to each client. */
export const LARGEST_HELD = 32 * 2 ** 20;
const MOST_HELD = 128 * 2 ** 20;

export interface FileVersion {
  readonly path: string;
  /** In bytes; for a packed drawing, of the drawing itself. */
  readonly size: number;
  readonly modified: number;
}

interface Held {
  readonly bytes: Promise<Buffer>;
  readonly weight: number;
}

/**
 * Files read lately, plain or compressed. When a composer saves, a whole room asks for the same score
 * at once: it is read and compressed once, and everybody gets that copy.
 */
export class RecentFiles {
  private readonly held = new Map<string, Held>();
  private weight = 0;

  plain(file: FileVersion): Promise<Buffer> {
    return this.hold(file, "", () => readUnpacked(file.path));
  }

  compressed(file: FileVersion): Promise<Buffer> {
    return this.hold(file, "gzip", async () => {
      const bytes = await readFile(file.path);
      return isPacked(file.path) ? bytes : compress(bytes);
    });
  }

  private hold(file: FileVersion, form: string, read: () => Promise<Buffer>): Promise<Buffer> {
    const key = `${file.modified} ${file.size} ${form} ${file.path}`;
    const present = this.held.get(key);
    if (present) {
      // Back to the end of the line: the first in the map is the one to go.
      this.held.delete(key);
      this.held.set(key, present);
      return present.bytes;
    }
    const bytes = read();
    this.weigh(key, { bytes, weight: file.size });
    // A packed file may hold more than it says.
    bytes.then(
      ({ length }) => this.held.has(key) && this.weigh(key, { bytes, weight: length }),
      () => this.drop(key),
    );
    return bytes;
  }

  private weigh(key: string, held: Held): void {
    this.weight += held.weight - (this.held.get(key)?.weight ?? 0);
    this.held.set(key, held);
    for (const oldest of this.held.keys()) {
      if (this.weight <= MOST_HELD) break;
      this.drop(oldest);
    }
  }

  private drop(key: string): void {
    this.weight -= this.held.get(key)?.weight ?? 0;
    this.held.delete(key);
  }
}
