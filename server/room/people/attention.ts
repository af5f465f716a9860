/**
 * Whether a page itself is awake. The browser of a frozen page still answers pings, and a cut line closes no connection.
 * So pages answer each "sync" message. Instants are ms of the server's monotonic clock.
 */
export interface Attention {
  /** When the last message that it has answered was sent. */
  readonly answered: number;
  /** Since when it has missed none. */
  readonly since: number;
  /** When it last played on without firing the cues on its way. */
  readonly skippedAt?: number | undefined;
}

/** How long a page may leave "sync" messages unanswered: two may be under way, or the page be busy, but not three. */
const AWAKE_MS = 700;
/** A page that comes and goes takes nothing over from one that stays. */
const STEADY_MS = 3000;

export function afterAnswer(
  known: Attention | null,
  { at, skippedAt }: { readonly at: number; readonly skippedAt?: number | undefined },
  now: number,
): Attention {
  const answered = Math.min(Math.max(at, known?.answered ?? at), now);
  return { answered, since: known && isAwake(known, now) ? known.since : now, skippedAt };
}

/** Clients that never answer count as awake: nothing is known against them. */
export function isAwake(attention: Attention | null, now: number): boolean {
  return !attention || now - attention.answered < AWAKE_MS;
}

/**
 * Those who can be relied on most, in their order: who has been awake for a while, else who is, else all. A page that
 * has just connected has yet to answer for the first time, and may still be busy with its score.
 */
export function mostAttentive<M extends { readonly attention: Attention | null }>(
  members: readonly M[],
  now: number,
): readonly M[] {
  const awake = members.filter(({ attention }) => isAwake(attention, now));
  const answering = awake.filter(({ attention }) => attention);
  const steady = answering.filter(({ attention }) => attention && now - attention.since >= STEADY_MS);
  return [steady, answering, awake].find((some) => some.length > 0) ?? members;
}
