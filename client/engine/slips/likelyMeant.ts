/** The one among some words that somebody has probably meant by another; undefined where none is near. */
export function likelyMeant(written: string, offered: readonly string[]): string | undefined {
  const word = plain(written);
  const long = offered.filter((one) => plain(one).length > 2);
  return (
    offered.find((one) => plain(one) === word) ??
    long.find((one) => isOneSlipFrom(word, plain(one))) ??
    // "duration", "alter", "fadein"
    long.find((one) => word.startsWith(plain(one))) ??
    (word.length > 2 ? long.find((one) => plain(one).startsWith(word)) : undefined)
  );
}

const plain = (word: string) => word.toLowerCase().replaceAll(/[^\p{L}\d]/gu, "");

/** One letter is missing, too many or another one, or two have changed places. */
export function isOneSlipFrom(written: string, meant: string): boolean {
  let same = 0;
  while (same < meant.length && written[same] === meant[same]) same++;
  const [rest, left] = [written.slice(same), meant.slice(same)];
  return (
    rest.slice(1) === left ||
    rest === left.slice(1) ||
    rest.slice(1) === left.slice(1) ||
    (rest.slice(2) === left.slice(2) && rest[0] === left[1] && rest[1] === left[0])
  );
}
