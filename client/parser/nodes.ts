import type {
  Combination,
  CueAst,
  CueOf,
  FuncCallValue,
  OscFuncValue,
  OscRef,
  PatternValue,
  SignalRef,
  SynthConfigValue,
} from "./ast.ts";
import { CUE_KINDS, type CueType, type MovingType } from "./kinds/cueKinds.ts";

type ValueNode =
  FuncCallValue | PatternValue | SynthConfigValue | SignalRef | OscRef | Combination | OscFuncValue;

type NodeOf<Type, Node = ValueNode> = Node extends { readonly type: infer Own }
  ? Type extends Own
    ? Node
    : never
  : never;

/** Tells one kind of node among the values of a cue: `isNode(value, "pattern")`. */
export function isNode<Type extends ValueNode["type"]>(value: unknown, type: Type): value is NodeOf<Type> {
  return typeof value === "object" && value !== null && "type" in value && value.type === type;
}

/** Whether a tree that another page has sent is such a cue. */
export function isCueOf<Type extends CueType>(cue: unknown, type: Type): cue is CueOf<Type> {
  return typeof cue === "object" && cue !== null && "type" in cue && cue.type === type;
}

/** What `defineElementCue` runs. A script may have built a tree of no known kind. */
export function movesElement(cue: CueAst): cue is CueOf<MovingType> {
  return CUE_KINDS[cue.type]?.form === "value first";
}
