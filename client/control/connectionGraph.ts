import type { CueAst, FuncCallValue, OscRef, SignalRef } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { canFollow } from "../parser/kinds/cueKind.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { isNode } from "../parser/nodes.ts";
import { triggerOf } from "../parser/parseCue.ts";
import { bindingSources, isBrokenLink, parseCondition } from "../parser/signalReferences.ts";
import { isObjectTrig } from "../parser/trigModes.ts";
import { addSignalEdge, addSignalTriggerEdge, addTriggerEdge, beginEdgeScan, dropEdgesFor } from "./edges.ts";
import { parsePath } from "./paramBus.ts";
import { beginRefScan, dropRefsFor, noteRef, noteSignalRef } from "./refs.ts";
import { isSignalTrig } from "./signalTriggers.ts";

/** What drives what, by the score alone: its scan begins here, hands over each cue, and ends with `reportUnresolvedRefs`. */
export function beginGraphScan(root: Element): void {
  beginRefScan(root);
  beginEdgeScan(root);
}

/** Forgets the connections into an element, before its cue is read afresh or for good. */
export function dropGraphFor(element: Element): void {
  dropRefsFor(element);
  dropEdgesFor(element);
}

/** Records every connection into one cue. */
export function collectGraphEdges(element: Element, cueExpr: string, cue: CueAst): void {
  const uid = textOf(cueParameter(cue, "uid"));
  collectBindings(element, cueExpr, cue);

  const trig = cueParameter(cue, "trig");
  if (isObjectTrig(trig)) addTriggerEdge(trig, uid, element, cueExpr);
  const signal = isSignalTrig(trig) && parsePath(parseCondition(trig)?.signal);
  if (signal) {
    addSignalTriggerEdge(signal.uid, signal.channel, uid, element, cueExpr);
    noteSignalRef({ source: signal.uid, channel: signal.channel }, element, cueExpr);
  }
}

/** The values that follow signals, those of a cue that this one starts among them. */
function collectBindings(element: Element, cueExpr: string, cue: CueAst): void {
  const uid = textOf(cueParameter(cue, "uid"));
  const noteProblem = (kind: "port" | "form", name: string) =>
    noteRef({ kind, name, el: element, cueExpr, resolve: () => false });
  for (const [param, value] of parametersOf(cue)) {
    const sources = sourcesOf(value);
    for (const ref of sources) {
      if (ref.type === "signalRef") noteSignalRef(ref, element, cueExpr, param);
      addSignalEdge(ref, param, uid, element, cueExpr);
    }
    const isBroken = isBrokenLink(value);
    if ((sources.length > 0 || isBroken) && !canFollow(CUE_KINDS[cue.type], param)) {
      noteProblem("port", `${uid || cue.type}.${param}`);
    } else if (isBroken) noteProblem("form", writtenCall(value));
  }
  const condition = cueParameter(cue, "if");
  if (typeof condition === "string" && !parseCondition(condition)) noteProblem("form", condition);
  const started = triggerOf(cue);
  if (started) collectBindings(element, cueExpr, started);
}

function parametersOf(cue: CueAst): readonly (readonly [name: string, value: unknown])[] {
  if ("args" in cue && Array.isArray(cue.args)) {
    return cue.args.map(({ type, value }: { type: string; value: unknown }) => [type, value] as const);
  }
  return "params" in cue ? Object.entries(cue.params ?? {}) : [];
}

function sourcesOf(value: unknown): readonly (SignalRef | OscRef)[] {
  if (isNode(value, "combine")) return bindingSources(value);
  return isNode(value, "signalRef") || isNode(value, "oscRef") ? [value] : [];
}

function writtenCall({ name, args }: Pick<FuncCallValue, "name" | "args">): string {
  return `${name}(${args.map((arg) => (isNode(arg, "funcCall") ? writtenCall(arg) : arg)).join(", ")})`;
}

function textOf(value: unknown): string {
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}
