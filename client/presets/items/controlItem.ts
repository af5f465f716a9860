/** Something that performers keep of a project's pads and faders: a preset, a sequence, a launcher, a scene. */
export interface ControlItem {
  readonly id: string;
  readonly kind?: string;
  /** The name by which it is found in its kind. What belongs to a pad or a group of faders is found by that one's uid. */
  readonly name?: string;
  readonly uid?: string;
  readonly data?: unknown;
  /** "shared" where other pages hear of changes. Whose it is, says the list that it stands in. */
  readonly scope?: string;
  readonly createdAt: number;
  readonly updatedAt: number;
  /** It belongs to this performer, not to the composition. */
  readonly _isUserLocal?: boolean;
}

/** What of an item's fields names it. */
export function keyField(kind: string): "name" | "uid" {
  return kind.toLowerCase().endsWith("auncher") ? "uid" : "name";
}

export function itemKey(item: Pick<ControlItem, "kind" | "name" | "uid">): string | undefined {
  return item[keyField(item.kind ?? "")];
}

/** The field of the published state in which a kind stands. */
export const pluralizeKind = (kind: string) => `${kind}s`;

/** Two items that mean the same on different devices, whatever their ids. */
export const sameThing = (item: Pick<ControlItem, "kind" | "name" | "uid">) =>
  `${item.kind}:${itemKey(item) ?? ""}`;
