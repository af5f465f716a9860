// Names what the oldest browsers of the page lack: Chrome 109, Firefox 121, Safari 16.4. The bundler sees to syntax alone.
import { readFileSync } from "node:fs";

/** What is too new, as it stands in the finished program, and the browsers since which it is there. */
const TOO_NEW = {
  "URL.canParse(": "Chrome 120, Safari 17",
  "URL.parse(": "Chrome 126, Firefox 126, Safari 18",
  "Promise.withResolvers(": "Chrome 119, Safari 17.4",
  "Object.groupBy(": "Chrome 117, Safari 17.4",
  "Map.groupBy(": "Chrome 117, Safari 17.4",
  "Array.fromAsync(": "Chrome 121",
  "AbortSignal.any(": "Chrome 116, Firefox 124, Safari 17.4",
  "Iterator.from(": "Chrome 122, Firefox 131, Safari 18.4",
  "Intl.Segmenter(": "Firefox 125",
  "Promise.try(": "Chrome 128, Firefox 134, Safari 18.2",
  "RegExp.escape(": "Chrome 136, Firefox 134, Safari 18.2",
  "requestIdleCallback(": "no Safari",
  ".isWellFormed(": "Chrome 111",
  ".showPopover(": "Chrome 114, Firefox 125, Safari 17",
  ".moveBefore(": "Chrome 133",
  ".setHTMLUnsafe(": "Chrome 124, Firefox 123, Safari 17.4",
};

/**
 * A pattern that looks back with a choice, as in "(?<=a|bc)": Safari 16.4 misses places where one choice is longer than
 * another. A class of characters does it as well, or a group that leads to what is meant.
 */
const CHOICE_BEHIND = /\(\?<[=!](?:\\.|\[(?:\\.|[^\]\\])*\]|\((?:\\.|[^()\\])*\)|[^)|\\[])*\|/;

export function refuseTooNew(file) {
  const program = readFileSync(file, "utf8");
  const found = Object.entries(TOO_NEW).filter(([text]) => program.includes(text));
  const names = found.map(([text, since]) => `  ${text.slice(0, -1)}  (${since})`);
  const behind = CHOICE_BEHIND.exec(program);
  if (behind) names.push(`  ${behind[0]}  (looks back with a choice: wrong in Safari 16.4)`);
  if (names.length > 0) throw new Error(`${file} uses what some of its browsers lack:\n${names.join("\n")}`);
}
