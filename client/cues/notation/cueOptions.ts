import type { ParamsOf } from "../../parser/ast.ts";
import type { NotationOptions } from "./engraving/createNotation.ts";

/** What cue text says about the drawing. An empty value, or 0, leaves the choice to the drawing. */
export function drawingOptions(params: Readonly<Record<string, unknown>>): NotationOptions {
  const color = params.color || params.colour;
  return layer<NotationOptions>({
    transposition: params.transp || params.transposition || undefined,
    clef: params.clef || undefined,
    keysig: params.keysig || params.key || undefined,
    staffHeight: Number(params.height || params.staffHeight) || undefined,
    color: color ? String(color) : undefined,
    noteSpacing: Number(params.spacing) || undefined,
    boxed: Boolean(params.box || params.boxed) || undefined,
    boxRadius: Number(params.boxRadius) || undefined,
  });
}

/** "~A4 ~C5+50", or a list of notes. */
export function readPitches({ pitches, pitch }: ParamsOf<"cueNotation">): string[] {
  const written = pitches ?? pitch ?? "";
  return (Array.isArray(written) ? written.join(" ") : String(written)).split(/\s+/).filter(Boolean);
}

/** Lays records over each other; what a later one leaves open stays as it was. */
export function layer<T extends object>(...records: readonly Readonly<Partial<T>>[]): T {
  const entries = records.flatMap((record) => Object.entries(record));
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined && value !== null)) as T;
}
