/**
 * Breaks a text into lines that are no wider than `width`, as `measure` tells their length. A single word that is
 * wider has a line of its own. An empty line of the text stays one.
 */
export function wrapLines(text: string, width: number, measure: (line: string) => number): string[] {
  return text.split(/\r?\n/).flatMap((paragraph) => {
    const [first = "", ...words] = paragraph.trim().split(/\s+/);
    const lines = [first];
    for (const word of words) {
      const longer = `${lines.at(-1)} ${word}`;
      if (measure(longer) > width) lines.push(word);
      else lines[lines.length - 1] = longer;
    }
    return lines;
  });
}
