/**
 * The file of a list: {version 1, savedAt, items}. Lists of ink grow to many megabytes, so they are read and
 * written one item at a time, and what an item holds stays text: the server looks at three of its fields.
 */
import { isShallow } from "../../../common/isShallow.ts";
import { isReadInOneGo } from "../../inOneGo.ts";
import { isObject } from "../../jsonObject.ts";
import { closes, endOfString, isReadable, opens } from "../readableJson.ts";
import { makeSteps } from "../steps.ts";

export interface StoredItem {
  readonly id: string;
  /** Milliseconds since the epoch; 0 when the item does not say. */
  readonly updatedAt: number;
  readonly isShared: boolean;
  /** It says where the music was as it got its place. */
  readonly mayBeLate?: true;
  /** The whole item as JSON. Kept as bytes: megabytes of ink in strings would stall the clock to be moved. */
  readonly text: Buffer;
}

/** An item that pages may not send. The HTTP server answers `statusCode`. */
class RefusedItem extends Error {
  readonly statusCode = 400;
}

export interface SavedList {
  readonly items: Map<string, StoredItem>;
  /** How many items the text held, those without an id included. */
  readonly count: number;
  /** The other members of the object. */
  readonly rest: ReadonlyMap<string, unknown>;
}

/** An item as it came in a message or a file; null without an id. */
export function storeItem(
  value: unknown,
  text: Buffer = Buffer.from(JSON.stringify(value)),
): StoredItem | null {
  if (!isObject(value) || typeof value["id"] !== "string" || value["id"] === "") return null;
  const updatedAt = typeof value["updatedAt"] === "number" ? value["updatedAt"] : 0;
  const isShared = value["scope"] === "shared";
  return { id: value["id"], updatedAt, isShared, text, ...("music" in value && { mayBeLate: true }) };
}

/**
 * Without "items" the list is empty. Null when the text holds something else; throws when it is no JSON, or
 * holds an item that could not be written again. Most of a list that a client sends is what is `held` already,
 * byte for byte: only the rest is read, each item in one go.
 */
export async function readSavedList(
  text: Buffer,
  held: ReadonlyMap<string, StoredItem> = new Map(),
  isFromGuest = false,
): Promise<SavedList | null> {
  const step = makeSteps();
  const { start, end, commas } = await findItems(text, step);
  const around: unknown = JSON.parse(text.toString("utf8", 0, start) + text.toString("utf8", end));
  if (!isObject(around) || !Array.isArray(around["items"] ?? [])) return null;

  const items = new Map<string, StoredItem>();
  const known = [...held.values()];
  const places = new Map(known.map((item, at) => [item.id, at]));
  let next = 0;
  let count = 0;
  let from = start;
  for (const to of [...commas, end]) {
    const piece = trim(text.subarray(from, to));
    from = to + 1;
    if (piece.length === 0 && commas.length === 0) break;
    const expected = known[next];
    const isHeld = expected?.text.equals(piece);
    if (!isHeld && isFromGuest && !isReadInOneGo(piece))
      throw new RefusedItem("An item of this list is too large.");
    const item = isHeld ? expected : readItem(piece);
    if (item) {
      items.set(item.id, item);
      next = (places.get(item.id) ?? next - 1) + 1;
    }
    count++;
    await step();
  }
  return { items, count, rest: new Map(Object.entries(around)) };
}

/** The item keeps bytes of its own, not the whole list's. */
function readItem(piece: Buffer): StoredItem | null {
  const text = piece.toString("utf8");
  const value: unknown = JSON.parse(text);
  if (!isShallow(value)) throw new RefusedItem("An item of this list is nested too deeply.");
  return storeItem(value, text.includes("\n") ? undefined : Buffer.from(piece));
}

function trim(piece: Buffer): Buffer {
  const isBlank = (at: number) => [0x20, 0x0a, 0x0d, 0x09].includes(piece[at] ?? 0);
  let first = 0;
  let end = piece.length;
  while (first < end && isBlank(first)) first++;
  while (end > first && isBlank(end - 1)) end--;
  return piece.subarray(first, end);
}

/** The items as a JSON array, without a blank more than they came with. */
export async function writeItems(items: readonly StoredItem[]): Promise<Buffer> {
  const step = makeSteps();
  const length = items.reduce((sum, { text }) => sum + text.length + 1, 1);
  const array = Buffer.allocUnsafeSlow(Math.max(length, 2));
  let end = 0;
  for (const { text } of items) {
    end += array.write(end === 0 ? "[" : ",", end);
    end += text.copy(array, end);
    await step();
  }
  array.write(end === 0 ? "[]" : "]", end);
  return array;
}

/** Each item as it stands in the file, from the comma before it on. */
const lines = new WeakMap<StoredItem, Buffer>();

/**
 * The file's text, indented for reading. What was made of an item once is kept for the next time. Each piece
 * must be written before the next is asked for: they share their memory.
 */
export async function* writeSavedList(
  items: Iterable<StoredItem>,
  savedAt: number,
  rest: Readonly<Record<string, unknown>> = {},
): AsyncGenerator<Buffer> {
  const step = makeSteps();
  const page = Buffer.allocUnsafe(2 ** 18);
  let used = page.write(`{\n  "version": 1,\n  "savedAt": ${savedAt},\n  "items": [`);
  let isFirst = true;
  for (const item of items) {
    const known = lines.get(item) ?? linesOf(item);
    lines.set(item, known);
    const text = isFirst ? known.subarray(1) : known;
    isFirst = false;
    if (used + text.length > page.length) {
      yield page.subarray(0, used);
      used = 0;
    }
    if (text.length > page.length) yield text;
    else used += text.copy(page, used);
    await step();
  }
  yield page.subarray(0, used);
  const more = Object.entries(rest).map(([name, value]) => `,\n  "${name}": ${JSON.stringify(value)}`);
  yield Buffer.from(`${isFirst ? "" : "\n  "}]${more.join("")}\n}`);
}

function linesOf({ text }: StoredItem): Buffer {
  if (!isReadable(text, 2)) return Buffer.concat([Buffer.from(",\n    "), text]);
  // Two lists around it bring the indentation.
  return Buffer.from(`,${JSON.stringify([[JSON.parse(String(text))]], null, 2).slice(5, -6)}`);
}

const COMMA = 0x2c;

/** Where the list "items" of the outermost object begins and ends, and the commas between its items. */
async function findItems(text: Buffer, step: () => Promise<void> | undefined) {
  const commas: number[] = [];
  let depth = 0;
  let start = 0;
  let lastName = "";
  let nextStep = 0;
  for (let at = 0; at < text.length; at++) {
    const byte = text[at] ?? 0;
    if (byte === 0x22) {
      const end = endOfString(text, at);
      if (depth === 1) lastName = text.toString("utf8", at + 1, end);
      at = end;
    } else if (opens(byte)) {
      depth++;
      if (depth === 2 && byte === 0x5b && lastName === "items") start = at + 1;
    } else if (closes(byte)) {
      depth--;
      if (depth === 1 && start > 0) return { start, end: at, commas };
    } else if (byte === COMMA && depth === 2 && start > 0) {
      commas.push(at);
    }
    if (at > nextStep) {
      nextStep = at + 2 ** 16;
      await step();
    }
  }
  return { start: 0, end: 0, commas: [] };
}
