import type { NamedId } from "../../common/drawing/idsInMarkup.ts";
import { splitCueId } from "./cueId.ts";
import { CUE_KINDS } from "./kinds/cueKinds.ts";
import { isCueId } from "./kinds/cueWords.ts";
import { nameIn, type TextMeaning } from "./kinds/parameter.ts";
import type { Token } from "./lexer.ts";
import { readStrictly } from "./parseCue.ts";
import { quoteCueValue } from "./quoteCueValue.ts";
import type { Written } from "./writtenValue.ts";

const SHAPES: ReadonlySet<TextMeaning | undefined> = new Set(["shape", "line", "starter"]);
/** Names that are no cue's own: the fader that a button moves, the shape in which a sound is seen. */
const ELSEWHERE = /^(?:target|waveform)$/;

/** Where a text's cues name shapes of their drawing, as `o2p(path:track)` does. `around` are the quotes that it stands in. */
export function shapesNamed(text: string, around = ""): NamedId[] {
  const named: NamedId[] = [];
  let from = 0;
  for (const piece of splitCueId(text)) {
    const start = text.indexOf(piece, from);
    from = start + piece.length;
    const opening = piece.search(/[a-z][\w:]*\s*\(/i);
    if (opening >= 0) named.push(...moved(inCue(piece.slice(opening), around), start + opening));
  }
  return named;
}

function inCue(text: string, around: string): NamedId[] {
  const [head, cues] = /^propagate\s*\((?=(.*)\))/s.exec(text) ?? [];
  if (head && cues) return moved(shapesNamed(withNumbers(cues), around), head.length);
  try {
    return readStrictly(text).cues.flatMap(({ type, parameters }) =>
      parameters.flatMap(({ key, value }) => {
        const known = CUE_KINDS[type].parameters;
        const meaning = known[nameIn(known, key) ?? ""]?.text;
        if (meaning === "cue") return wordsIn(value).flatMap((word) => inStarted(word, around));
        const isName = meaning === "name" && ELSEWHERE.test(key);
        return isName || SHAPES.has(meaning) ? wordsIn(value).map((word) => asName(word, around)) : [];
      }),
    );
  } catch {
    // Nobody can tell what an unreadable cue names.
    return [];
  }
}

/** Puts numbers in place of what a template leaves open, `${1}`. */
function withNumbers(template: string): string {
  return template.replaceAll(/\$\{\d+\}/g, (open) => "1".padEnd(open.length));
}

function wordsIn(value: Written): Token[] {
  if (value.kind === "list") return value.items.flatMap(wordsIn);
  return "start" in value ? [value] : [];
}

/** A cue in quotes, or the name of a shape that carries one. */
function inStarted(word: Token, around: string): NamedId[] {
  const text = word.image.slice(1, -1);
  return isCueId(text)
    ? moved(shapesNamed(text, around + word.image[0]), word.start + 1)
    : [asName(word, around)];
}

function asName({ image, start }: Token, around: string): NamedId {
  const quote = /^["']/.exec(image)?.[0] ?? "";
  return {
    id: quote ? image.slice(1, -1) : image,
    start,
    end: start + image.length,
    spell(id) {
      if (!quote && quoteCueValue(id) === id) return id;
      const free = [quote, '"', "'"].find((sign) => sign && !(around + id).includes(sign));
      // What holds both kinds of quote cannot be named at all.
      return free ? free + id + free : image;
    },
  };
}

function moved(named: readonly NamedId[], by: number): NamedId[] {
  return named.map((each) => ({ ...each, start: each.start + by, end: each.end + by }));
}
