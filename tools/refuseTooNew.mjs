// Names what the oldest browsers of the page lack: Chrome 109, Firefox 115, Safari 16.4. The bundler sees to syntax alone.
import { readFileSync } from "node:fs";

/** As it stands in the finished program, and since when all of them have it. */
const TOO_NEW = {
  "URL.canParse(": "Chrome 120, Safari 17",
  "Promise.withResolvers(": "Chrome 119, Firefox 121, Safari 17.4",
  "Object.groupBy(": "Chrome 117, Firefox 119, Safari 17.4",
  "Map.groupBy(": "Chrome 117, Firefox 119, Safari 17.4",
  "Array.fromAsync(": "Chrome 121",
  "AbortSignal.any(": "Chrome 116, Firefox 124, Safari 17.4",
  "Iterator.from(": "Chrome 122, Firefox 131, Safari 18.4",
  "Intl.Segmenter(": "Firefox 125",
  "Promise.try(": "Chrome 128, Firefox 134, Safari 18.2",
  "RegExp.escape(": "Chrome 136, Firefox 134, Safari 18.2",
  "requestIdleCallback(": "no Safari",
  ".isWellFormed(": "Chrome 111, Firefox 119",
  ".showPopover(": "Chrome 114, Firefox 125, Safari 17",
  ".moveBefore(": "Chrome 133",
  ".setHTMLUnsafe(": "Chrome 124, Firefox 123, Safari 17.4",
  ".ariaLabel=": "Firefox 119",
  ".ariaPressed=": "Firefox 119",
  ".ariaSelected=": "Firefox 119",
  ".ariaExpanded=": "Firefox 119",
  ".ariaHidden=": "Firefox 119",
};

export function refuseTooNew(file) {
  const program = readFileSync(file, "utf8").replaceAll(" = ", "=");
  const found = Object.entries(TOO_NEW).filter(([text]) => program.includes(text));
  if (found.length === 0) return;
  const names = found.map(([text, since]) => `  ${text.slice(0, -1)}  (${since})`);
  throw new Error(`${file} uses what some of its browsers lack:\n${names.join("\n")}`);
}
