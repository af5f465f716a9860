/** One thing to show. Its text may hold line breaks. */
export interface TextItem {
  readonly text: string;
  /** Seconds, where the text names them; null for those of the cue. */
  readonly dur: number | null;
}

/** Cuts a text into what is shown one after the other. Without `wrap`, lines stay as written, blanks and all. */
export function splitContent(text: string, unit: string, { wrap = true } = {}): TextItem[] {
  switch (unit) {
    case "word":
      return text.split(/\s+/).filter(Boolean).map(readItem);
    case "char":
      return [...text].filter((char) => char.trim()).map((char) => ({ text: char, dur: null }));
    case "stanza":
    case "group":
      return text.split(/\r?\n\s*\n/).flatMap((group) => readGroup(group, wrap));
    default:
      return text.split(/[\r\n;]+/).flatMap((line) => readLine(line, wrap));
  }
}

/** `5:slow` is shown for five seconds. */
export function readItem(text: string): TextItem {
  const [, seconds, rest] = /^(\d+(?:\.\d+)?):([\s\S]+)$/.exec(text) ?? [];
  return rest === undefined ? { text, dur: null } : { text: rest, dur: Number(seconds) };
}

function readLine(line: string, wrap: boolean): TextItem[] {
  if (wrap ? line === "" : line.trim() === "") return [];
  return [readOpening(line, wrap)];
}

function readGroup(group: string, wrap: boolean): TextItem[] {
  const written = group.split("\n");
  const lines = wrap
    ? written.map((line) => line.trim()).filter(Boolean)
    : written.map((line) => line.replace(/\r$/, ""));
  while (lines.at(-1)?.trim() === "") lines.pop();
  const [first, ...others] = lines;
  if (first === undefined) return [];
  const { text, dur } = readOpening(first, wrap);
  return [{ text: [text, ...others].join("\n"), dur }];
}

/** Seconds are found behind blanks, too. */
function readOpening(line: string, wrap: boolean): TextItem {
  const item = readItem(line.trim());
  return wrap || item.dur !== null ? item : { text: line, dur: null };
}
