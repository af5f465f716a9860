import { keptVisibility, visibilityState } from "./visibilityState.ts";

/** What somebody wants of an element. */
export interface Word {
  readonly visible: boolean;
  /** It is shown beside this one. */
  readonly sourceEl?: Element | null | undefined;
}

/**
 * "met": a cue has just said it, and undoes what hands have chosen before. "look": it belongs to the place where the playhead
 * stands, and hands may have chosen otherwise. "first look": the score opens with it, unless the project remembers another.
 */
export type Saying = "first look" | "look" | "met";

/** What the score says of each element, by uid and in the order in which it was said. */
const looks = new Map<string, readonly Word[]>();
const firstLooks = new Map<string, readonly Word[]>();
/** What hands have chosen since. */
const choices = new Map<string, Word>();

/** The word that counts; undefined for what stands as it was drawn. */
export function wantedOf(uid: string): Word | undefined {
  return choices.get(uid) ?? looks.get(uid)?.at(-1) ?? keptOf(uid) ?? firstLooks.get(uid)?.at(-1);
}

/** Notes what somebody wants of an element. The answer takes it back. */
export function say(uid: string, word: Word, as: Saying): () => void {
  const words = as === "first look" ? firstLooks : looks;
  words.set(uid, [...(words.get(uid) ?? []), word]);
  if (as === "met") choices.delete(uid);
  return () => {
    const others = words.get(uid)?.filter((other) => other !== word) ?? [];
    if (others.length > 0) words.set(uid, others);
    else words.delete(uid);
  };
}

export function choose(uid: string, word: Word): void {
  choices.set(uid, word);
}

export function forgetChoice(uid: string): void {
  choices.delete(uid);
}

/** The uids of which the score says more than how it looks at first. */
export const uidsOnTheWay = (): readonly string[] => [...looks.keys()];

/** The uids of all elements of which anybody has said something. */
export const uidsSpokenOf = (): ReadonlySet<string> =>
  new Set([...looks.keys(), ...firstLooks.keys(), ...Object.keys(visibilityState())]);

export function forgetWords(): void {
  for (const words of [looks, firstLooks, choices]) words.clear();
}

function keptOf(uid: string): Word | undefined {
  const visible = keptVisibility(uid);
  return visible === undefined ? undefined : { visible };
}
