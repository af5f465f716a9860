/** A part's name as people write it: letter case and the signs between words make no difference. */
function plain(name: string): string {
  return name
    .toLowerCase()
    .replace(/[\s_-]+/g, " ")
    .trim();
}

/** The first of the names that one of the wishes means. */
export function findPart(
  names: readonly string[],
  wishes: readonly (string | null | undefined)[],
): string | undefined {
  for (const wish of wishes) {
    const found = wish ? names.find((name) => plain(name) === plain(wish)) : undefined;
    if (found !== undefined) return found;
  }
  return undefined;
}

/** The score file drawn for a part: "score-violin.svg" for "Violin", or a file wished for by its name. */
export function findPartFile(
  files: readonly string[],
  wishes: readonly (string | null | undefined)[],
): string | undefined {
  const parts = new Map(files.map((file) => [file.replace(/^score/i, "").replace(/\.svg$/i, ""), file]));
  const part = findPart([...parts.keys()], wishes);
  return findPart(files, wishes) ?? (part === undefined ? undefined : parts.get(part));
}
