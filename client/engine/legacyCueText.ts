import { publish } from "../core/pageGlobals.ts";
import type { CueAst, CueParams, WrittenValue } from "../parser/ast.ts";
import { parseCueToAST } from "../parser/parseCue.ts";

/** What project scripts read of a cue, in the form that they have always had. */
export interface ParsedCueParams {
  readonly type: string;
  readonly params: CueParams;
  readonly ast: CueAst;
}

/** A cue in the older form with braces, which scripts still pass around and nothing can fire any more. */
export interface BraceCue {
  readonly type: string;
  readonly args: Readonly<Record<string, WrittenValue>>;
  readonly params: Readonly<Record<string, WrittenValue>>;
}

export function parseCueParams(cue: string | CueAst): ParsedCueParams | BraceCue | null {
  if (typeof cue !== "string") return withParams(cue);
  const text = cue.trim();
  try {
    const tree = parseCueToAST(text);
    if (tree) return withParams(tree);
  } catch {
    // The parser has said what it could not read.
  }
  try {
    if (text.includes(":") && text.includes("{")) return parseCueDSL(text);
  } catch {
    // Nothing reads the text, as the warning below says.
  }
  console.warn("[parseCueParams] No parser matched:", text);
  return null;
}

function withParams(ast: CueAst): ParsedCueParams {
  return { type: ast.type, params: ("params" in ast && (ast.params as CueParams | null)) || {}, ast };
}

/** Reads `page(target:"page3"){dur:5, next:"page4"}`. */
function parseCueDSL(text: string): BraceCue {
  const [, name, args, params] = /^(?:cue:)?([\w-]+)\(([^)]*)\)\s*\{(.*)\}$/s.exec(text) ?? [];
  if (!name) throw new Error("Invalid DSL structure");
  return {
    type: `cue${name.charAt(0).toUpperCase()}${name.slice(1)}`,
    args: readSection(args ?? ""),
    params: readSection(params ?? ""),
  };
}

function readSection(text: string): Record<string, WrittenValue> {
  const items = text.split(",").map((item) => item.split(":").map((piece) => piece.trim()));
  return Object.fromEntries(items.filter(([key]) => key).map(([key, value]) => [key, readWritten(value)]));
}

function readWritten(text = ""): WrittenValue {
  if (text === "") return null;
  const quoted = /^"(.*)"$/s.exec(text)?.[1];
  if (quoted !== undefined) return quoted;
  if (text === "true" || text === "false") return text === "true";
  return Number.isNaN(Number(text)) ? text : Number(text);
}

publish({ parseCueParams });
