import type { ReadableFile } from "../../../common/audio/wave.ts";
import { onConnect } from "../../core/room.ts";
import { versionOf } from "../../files/projectFiles.ts";

/** Bytes. One part after the other shows how far a file is; what is read as a stream stays in the page's memory. */
const PART = 2 ** 20;
/** Parts that stay: more than a minute of any usual sound, on both sides of the playhead. */
const MOST_KEPT = 64;
const RETRY_MS = 1000;

export interface Part {
  readonly response: Response;
  readonly bytes: Blob;
}

export async function fetchPart(address: string, from: number, version?: string | null): Promise<Part> {
  const headers = { Range: `bytes=${from}-${from + PART - 1}`, ...(version && { "If-Range": version }) };
  for (;;) {
    // What was under way when the line died never comes to an end.
    const attempt = new AbortController();
    const stopListening = onConnect(() => attempt.abort());
    try {
      const response = await fetch(address, { cache: "no-cache", headers, signal: attempt.signal });
      return { response, bytes: await response.blob() };
    } catch (error) {
      if (!attempt.signal.aborted) throw error;
    } finally {
      stopListening();
    }
  }
}

/** A long file on the server. What is read of it comes then, and stays for a while. */
export class ServedFile implements ReadableFile {
  readonly size: number;
  private readonly address: string;
  private readonly version: string | null;
  /** What was asked for last stands last. */
  private readonly parts = new Map<number, Promise<Blob>>();
  private wanted: readonly number[] = [];
  private isFetching = false;

  /** `size` is that of the whole file, whose first part is there already. */
  constructor(address: string, size: number, { response, bytes }: Part) {
    this.address = address;
    this.size = size;
    this.version = versionOf(response);
    this.parts.set(0, Promise.resolve(bytes));
  }

  slice(from: number, to: number) {
    return { arrayBuffer: () => this.read(from, Math.min(to, this.size)) };
  }

  /** Fetches what will be read soon, one part after the other, so that nobody waits for it when the line is down. */
  async fetchAhead(from: number, to: number): Promise<void> {
    this.wanted = this.partsOf(Math.max(0, from), Math.min(to, this.size)).slice(0, MOST_KEPT / 2);
    if (this.isFetching) return;
    this.isFetching = true;
    const next = () => this.wanted.find((index) => !this.parts.has(index));
    for (let index = next(); index !== undefined; index = next()) await this.part(index).catch(() => {});
    this.isFetching = false;
  }

  private async read(from: number, to: number): Promise<ArrayBuffer> {
    const indexes = this.partsOf(from, to);
    const whole = new Blob(await Promise.all(indexes.map((index) => this.part(index))));
    const start = (indexes[0] ?? 0) * PART;
    return whole.slice(from - start, to - start).arrayBuffer();
  }

  private partsOf(from: number, to: number): number[] {
    const first = Math.floor(from / PART);
    return Array.from({ length: Math.max(0, Math.ceil(to / PART) - first) }, (_, index) => first + index);
  }

  private part(index: number): Promise<Blob> {
    const part = this.parts.get(index) ?? this.fetch(index);
    this.parts.delete(index);
    this.parts.set(index, part);
    for (const [oldest] of this.parts) {
      if (this.parts.size <= MOST_KEPT) break;
      this.parts.delete(oldest);
    }
    return part;
  }

  /** Without a line it waits for one: what plays the file has some of it in hand. */
  private async fetch(index: number): Promise<Blob> {
    for (;;) {
      const part = await fetchPart(this.address, index * PART).catch(() => null);
      if (part && part.response.status < 500) {
        if (part.response.status === 206 && versionOf(part.response) === this.version) return part.bytes;
        throw new Error(`[audio] ${this.address} is no longer the file that it was`);
      }
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }
}
