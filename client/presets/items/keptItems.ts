/*
 * Turns lists of items into JSON text in the browser's storage and back, with one entry for a
 * project's composition and one for each performer in it. What is read back is checked step by
 * step, and null tells the caller that nothing usable was kept.
 */
import { storage } from "../../core/storage.ts";
import type { ControlItem } from "./controlItem.ts";
import { readItems } from "./readItems.ts";
import type { Unsent } from "./serverItems.ts";
import { uniqueId } from "./uniqueId.ts";

const STORAGE_PREFIX = "velmora_controlxy_v1";
const USER_STORAGE_PREFIX = "velmora_controlxy_user_v1";

export interface KeptItems {
  readonly items: readonly ControlItem[];
  readonly unsent: Unsent;
}

export const compositionKey = (project: string) => `${STORAGE_PREFIX}:${project}`;
export const performerKey = (project: string, performer: string) =>
  `${USER_STORAGE_PREFIX}:${project}:${performer}`;

/** What this browser keeps under a key; null when that is nothing that could be read. */
export function readKept(key: string): KeptItems | null {
  const envelope = parse(storage.get(key));
  if (typeof envelope !== "object" || envelope === null) return null;
  if (!("items" in envelope) || !Array.isArray(envelope.items)) return null;
  // A performer's entry is kept without unsent, which JSON leaves out when undefined, so it reads
  // back as an empty map.
  const unsent = "unsent" in envelope && Array.isArray(envelope.unsent) ? envelope.unsent : [];
  return { items: readItems(envelope.items, uniqueId), unsent: new Map(unsent.filter(isUnsent)) };
}

/** Answers whether the browser has kept it. */
export function keep(key: string, { items, unsent }: Partial<KeptItems>): boolean {
  // A Map would become {} in JSON, so it is spread into pairs.
  const content = { version: 1, savedAt: Date.now(), items, unsent: unsent && [...unsent] };
  const text = JSON.stringify(content);
  storage.set(key, text);
  // Comparing with what storage now holds shows whether the write took; on false, save() does not
  // announce itemsSaved.
  return storage.get(key) === text;
}

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return null;
  }
}

function isUnsent(entry: unknown): entry is [string, number] {
  return Array.isArray(entry) && typeof entry[0] === "string" && typeof entry[1] === "number";
}
