import type { MusicShift } from "../../../common/drawing/musicShift.ts";

export interface Author {
  /** Stays the same for as long as the browser keeps what this page has stored. */
  readonly id: string;
  readonly label: string;
}

/** What all that performers add to a score has in common. */
export interface ListItem {
  readonly id: string;
  /** A local item is kept with the project, and shows to its author alone. */
  readonly scope: "local" | "shared";
  /** Milliseconds since the epoch. The copy with the later one counts. */
  readonly updatedAt: number;
  readonly author?: Author;
  /** On its way to the server and to others: where the music was as the item got its place. */
  readonly music?: MusicShift;
}

/** Begins the types of the messages about a list's items. */
export type ListName = "annotation" | "audio_object";

/** Begins what is logged of a list. */
export const LOG_TAGS: Readonly<Record<ListName, string>> = {
  annotation: "[annotations]",
  audio_object: "[audioObjects]",
};

/** An item by its id, in the order in which they came. */
export type Items<Item> = ReadonlyMap<string, Item>;

/** What this page has done to an item, for as long as the server may not have it. */
export interface OwnChange<Item> {
  readonly id: string;
  /** Null when it was removed. */
  readonly item: Item | null;
  /** When, as `updatedAt` says it. */
  readonly at: number;
  readonly isNew: boolean;
  /** The others may hold a copy. */
  readonly wasShared: boolean;
}

export function isListItem(value: unknown): value is ListItem {
  return typeof value === "object" && value !== null && "id" in value && typeof value.id === "string";
}

/** Items of old files that name no author are everybody's. */
export function isOfOthers({ scope, author }: ListItem, me: string): boolean {
  return scope !== "shared" && author !== undefined && author.id !== me;
}
