/** Values and parameters as they stand in the text, before they mean anything. */
import type { PatternName } from "./ast.ts";
import type { CueType } from "./kinds/cueKinds.ts";
import type { Token } from "./lexer.ts";

/** One cue, with what stands in its own parentheses. */
export interface WrittenCue {
  readonly type: CueType;
  readonly parameters: readonly WrittenParameter[];
  /** Index of its first character in the text. */
  readonly start: number;
}

export interface WrittenParameter {
  readonly key: string;
  readonly value: Written;
  /** Index of the key's first character in the text, and of the one after the value. */
  readonly start: number;
  readonly end: number;
}

export type Written =
  | Token
  | WrittenCall
  | WrittenPattern
  | { readonly kind: "list"; readonly items: readonly Written[] }
  | { readonly kind: "record"; readonly entries: readonly WrittenParameter[] }
  | { readonly kind: "size"; readonly image: string };

export interface WrittenCall {
  readonly kind: "call";
  readonly name: string;
  readonly args: readonly Written[];
}

export interface WrittenPattern {
  readonly kind: "pattern";
  readonly name: PatternName;
  readonly steps: readonly WrittenStep[];
}

export type WrittenStep =
  | Token
  | WrittenCall
  | WrittenPattern
  | { readonly kind: "chord"; readonly steps: readonly WrittenStep[] }
  | { readonly kind: "synthStep"; readonly parameters: readonly WrittenParameter[] }
  | { readonly kind: "pageStep"; readonly page: string; readonly dur: number }
  | { readonly kind: "group"; readonly step: WrittenStep };
