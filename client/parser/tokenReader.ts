import type { Token, TokenKind } from "./lexer.ts";
import type { WrittenCue, WrittenParameter } from "./writtenValue.ts";

/** Thrown for a text that is not one cue. Log its `explanation` beside the element that carries the text. */
export class CueParseError extends Error {
  /** What was expected and what stood there instead. */
  readonly problem: string;
  readonly text: string;
  /** Index of the character in `text` at which reading stopped. */
  readonly at: number;

  constructor(problem: string, text: string, at: number) {
    super("Parsing failed");
    this.name = "CueParseError";
    this.problem = problem;
    this.text = text;
    this.at = at;
  }

  get explanation(): string {
    return `${this.problem}, ${showPlace(this.text, this.at)}`;
  }
}

/** Characters of a text shown on either side of a place. */
const EXCERPT = 60;

/** Names a place in a text and shows what surrounds it, with "▸" before the character in question. */
export function showPlace(text: string, at: number): string {
  const start = Math.max(0, at - EXCERPT);
  const end = at + EXCERPT;
  const before = (start > 0 ? "…" : "") + text.slice(start, at);
  const after = text.slice(at, end) + (end < text.length ? "…" : "");
  return `at character ${at + 1}: ${before}▸${after}`;
}

/** Far more than a score needs, and few enough for every recursive reader of a tree. */
const DEEPEST_NESTING = 100;

/** Walks through the tokens of one cue; whatever does not fit throws a `CueParseError`. */
export class TokenReader {
  private readonly text: string;
  private readonly tokens: readonly Token[];
  private readonly unused: number[] = [];
  /** The cues that have been read; one that stands in another comes before it. */
  readonly cues: WrittenCue[] = [];
  /** What the cue that is being read has in its own parentheses, and how deep these lie. */
  private own: { readonly parameters: WrittenParameter[]; readonly depth: number } = {
    parameters: [],
    depth: 0,
  };
  private position = 0;
  private depth = 0;

  constructor(text: string, tokens: readonly Token[]) {
    this.text = text;
    this.tokens = tokens;
  }

  /** The kind of the next token, or of one further ahead; undefined past the end. */
  peek(ahead = 0): TokenKind | undefined {
    return this.tokens[this.position + ahead]?.kind;
  }

  /** The characters of the next token. */
  get image(): string {
    return this.imageAt(0);
  }

  imageAt(ahead: number): string {
    return this.tokens[this.position + ahead]?.image ?? "";
  }

  /** Index of the next token's first character. */
  get start(): number {
    return this.tokens[this.position]?.start ?? this.text.length;
  }

  /** Index of the character after what has been read. */
  get end(): number {
    const last = this.tokens[this.position - 1];
    return last ? last.start + last.image.length : 0;
  }

  /** The whole word that the next token begins; the lexer splits some. */
  get word(): string {
    return WORD.exec(this.text.slice(this.start, this.start + EXCERPT))?.[0] ?? "";
  }

  take(): Token {
    const token = this.tokens[this.position];
    if (!token) return this.fail("more");
    this.position += 1;
    return token;
  }

  takeIf(kind: TokenKind): Token | undefined {
    return this.peek() === kind ? this.take() : undefined;
  }

  expect(kind: TokenKind, expected: string): Token {
    return this.takeIf(kind) ?? this.fail(expected);
  }

  open(bracket: "LParen" | "LBracket" | "LBrace"): void {
    this.expect(bracket, SIGNS[bracket]);
    this.depth += 1;
    if (this.depth > DEEPEST_NESTING) this.fail(`at most ${DEEPEST_NESTING} brackets inside one another`);
  }

  close(bracket: "RParen" | "RBracket" | "RBrace"): void {
    this.expect(bracket, `"," or ${SIGNS[bracket]}`);
    this.depth -= 1;
  }

  /** Reads a cue whose name has been taken, and keeps its parameters as they were written. */
  within<Tree>(cue: Omit<WrittenCue, "parameters">, read: () => Tree): Tree {
    const outer = this.own;
    const own = { parameters: [], depth: this.depth + 1 };
    this.own = own;
    const tree = read();
    this.own = outer;
    this.cues.push({ ...cue, parameters: own.parameters });
    return tree;
  }

  /** What stands in the brackets of a value belongs to that value. */
  note(parameter: WrittenParameter): void {
    if (this.depth <= this.own.depth) this.own.parameters.push(parameter);
  }

  /** Remembers where a parameter stands that the cue has no use for. A uid always has one: it names the cue. */
  passOver({ key, start }: { readonly key: string; readonly start: number }): void {
    if (key !== "uid") this.unused.push(start);
  }

  /** Where the first of the parameters stands that the cue has no use for. */
  get firstUnused(): number | undefined {
    return this.unused[0];
  }

  /** One or more items with a comma between them. */
  separated<Item>(readItem: (reader: TokenReader) => Item): Item[] {
    const items = [readItem(this)];
    while (this.takeIf("Comma")) items.push(readItem(this));
    return items;
  }

  fail(expected: string): never {
    const token = this.tokens[this.position];
    const found = token ? `"${this.word || token.image}"` : "the end";
    throw new CueParseError(`expected ${expected}, found ${found}`, this.text, this.start);
  }
}

const WORD = /^\w[\w.-]*/;

const SIGNS = {
  LParen: '"("',
  RParen: '")"',
  LBracket: '"["',
  RBracket: '"]"',
  LBrace: '"{"',
  RBrace: '"}"',
} as const;
