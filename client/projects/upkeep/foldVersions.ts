import { VERSION_REASONS } from "../../../common/versionReasons.ts";

interface Kept {
  /** Milliseconds since the epoch. */
  readonly ts: number;
  readonly label?: string;
}

/** Who saves again within this time is still at the same work. */
const PAUSE_MS = 10 * 60 * 1000;
const REASONS: ReadonlySet<string> = new Set(Object.values(VERSION_REASONS));

/** Versions of one sitting together, the newest first as they come. Whatever has got a name by hand stands alone. */
export function foldVersions<Version extends Kept>(newestFirst: readonly Version[]): Version[][] {
  const sittings: Version[][] = [];
  for (const version of newestFirst) {
    const sitting = sittings.at(-1);
    const next = sitting?.at(-1);
    const isOneSitting = next && next.ts - version.ts < PAUSE_MS && !isNamed(next) && !isNamed(version);
    if (isOneSitting) sitting!.push(version);
    else sittings.push([version]);
  }
  return sittings;
}

const isNamed = ({ label }: Kept) => Boolean(label) && !REASONS.has(label!);
