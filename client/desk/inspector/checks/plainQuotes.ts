/** In a text: strings as cues have them, then “such” and ‘such’, where ’ before a letter is an apostrophe. */
const QUOTED = /"[^"]*"|'[^']*'|[“”„]([^"“”„]*)[“”]|[‘’‚]((?:[^'‘’‚]|’(?=\p{L}))*)[‘’]/gu;

/** Tablets write curly quotes, whatever is typed. All characters keep their places. */
export function plainQuotes(text: string): string {
  return text.replace(QUOTED, (found, double?: string, single?: string) => {
    if (double !== undefined) return `"${double}"`;
    return single === undefined ? found : `'${single}'`;
  });
}
