import { shuffle } from "../../parser/patternGenerator.ts";
import type { Random } from "../../parser/randomValues.ts";

/** The files of a folder, of which each hit plays one. */
export interface AudioPoolState {
  /** Relative to the folder, in the order of this pass. */
  files: readonly string[];
  /** "rand" draws, "sequential" goes round, and anything else shuffles after each pass. */
  readonly mode: string;
  /** Place of the next one. */
  cursor: number;
}

/** Null for a pool without files. */
export function selectFromPool(pool: AudioPoolState | null, random: Random = Math.random): string | null {
  if (!pool || pool.files.length === 0) return null;
  const { files, mode, cursor } = pool;
  if (mode === "rand") return files[Math.floor(random() * files.length)]!;
  const isLast = (cursor + 1) % files.length === 0;
  pool.cursor = isLast ? 0 : cursor + 1;
  if (isLast && mode !== "sequential") pool.files = shuffle(files, random);
  return files[cursor % files.length]!;
}
