import { CUE_KINDS } from "../../../parser/kinds/cueKinds.ts";
import { TYPE_BY_WORD } from "../../../parser/kinds/cueWords.ts";
import { splitTopLevelArgs } from "../../../score/macros/propagateTemplate.ts";
import { type CuePosition, cuePositions } from "../checks/cuePositions.ts";
import { parameterOf, withParameter } from "./withParameter.ts";

/** A parameter whose value is another element of the drawing. */
export interface ElementParameter {
  readonly key: string;
  /** It asks for a line to go along. */
  readonly isLine?: boolean;
  /** It takes several, in order. */
  readonly isList?: boolean;
  /** It takes points as well. */
  readonly hasPoints?: boolean;
}

/** A name among the values of a list: `scatter` and points are none. */
const NAME = /^(?!scatter\b)[\p{L}_"'][^([]*$/iu;

/** Of the cue in which the caret stands, else of the last one. */
export function cueNameAt(text: string, caret: number): string {
  return nameOf(cueAt(text, caret).cue);
}

export function elementParametersAt(text: string, caret: number): readonly ElementParameter[] {
  const type = TYPE_BY_WORD.get(cueNameAt(text, caret));
  return Object.entries(type ? CUE_KINDS[type].parameters : {}).flatMap(
    ([key, { text: meaning, forms, hasPoints }]) =>
      meaning === "shape" || meaning === "line"
        ? [
            {
              key,
              isLine: meaning === "line",
              isList: forms?.includes("list") === true,
              hasPoints: hasPoints === true,
            },
          ]
        : [],
  );
}

/**
 * The text with a value in the parameter: beside those that a list has, else in place of what was there. Names that
 * `isThere` does not know go, such as those of the help's example.
 */
export function withValue(
  { text, caret }: { readonly text: string; readonly caret: number },
  parameter: ElementParameter,
  value: string,
  isThere: (name: string) => boolean = () => true,
): string {
  const { cue, start } = cueAt(text, caret);
  const { key, isList } = parameter;
  const before = (isList && parameterOf(cue, key)) || "";
  const listed = splitTopLevelArgs(/^\[(.*)\]$/s.exec(before)?.[1] ?? before).filter(
    (item) => !NAME.test(item) || isThere(item.replaceAll(/^["']|["']$/g, "")),
  );
  const isPoint = value.startsWith("[");
  const changed = withParameter(
    cue,
    key,
    listed.length > 0 || isPoint ? `[${[...listed, value].join(", ")}]` : value,
  );
  return text.slice(0, start) + changed + text.slice(start + cue.length);
}

function cueAt(text: string, caret: number): CuePosition {
  const places = cuePositions(text);
  return (
    places.find(({ cue, start }) => caret <= start + cue.length) ?? places.at(-1) ?? { cue: "", start: 0 }
  );
}

function nameOf(cue: string): string {
  return /^(?:cue:)?(\w+)/.exec(cue)?.[1] ?? "";
}
