import { publish } from "../core/pageGlobals.ts";
import type { LinkCurve, OscRef, SignalRef } from "../parser/ast.ts";
import { onProject } from "../state/projectLife.ts";
import { makeElementRecords } from "./elementRecords.ts";

/** One connection of the score, as drawn: it is there before anything plays. */
export interface Edge {
  /** A parameter follows a signal, an object fires a cue by passing over it, or a signal by its value. */
  readonly kind: "signal" | "trigger" | "signalTrigger";
  /** A uid and its channel, or an OSC address. */
  readonly from: { readonly uid?: string; readonly channel?: string; readonly address?: string };
  /** `uid` is empty for a cue without one. */
  readonly to: { readonly uid: string; readonly param?: string };
  readonly map: { readonly range?: readonly [number, number]; readonly curve?: LinkCurve } | null;
  readonly el: Element;
  /** The cue's text. */
  readonly cueExpr: string;
}

const edges = makeElementRecords<Edge>();

/** Begins a scan of a drawing: the edges found there before are forgotten. */
export function beginEdgeScan(root: Element): void {
  edges.begin(root);
}

export function addSignalEdge(
  ref: SignalRef | OscRef,
  param: string,
  uid: string,
  el: Element,
  cueExpr: string,
): void {
  const from = ref.type === "oscRef" ? { address: ref.address } : { uid: ref.source, channel: ref.channel };
  const map = { range: ref.range, curve: ref.curve };
  edges.add({ kind: "signal", from, to: { uid, param }, map, el, cueExpr });
}

export function addTriggerEdge(source: string, uid: string, el: Element, cueExpr: string): void {
  edges.add({ kind: "trigger", from: { uid: source }, to: { uid }, map: null, el, cueExpr });
}

export function addSignalTriggerEdge(
  source: string,
  channel: string,
  uid: string,
  el: Element,
  cueExpr: string,
): void {
  const from = { uid: source, channel };
  edges.add({ kind: "signalTrigger", from, to: { uid }, map: null, el, cueExpr });
}

/** To be called when an element's cue changes or goes. */
export function dropEdgesFor(el: Element): void {
  edges.dropFor(el);
}

export function getEdges(): readonly Edge[] {
  return [...edges.all()];
}

export function edgesFrom(uid: string): readonly Edge[] {
  return edges.all().filter(({ from }) => from.uid === uid);
}

export function edgesTo(uid: string): readonly Edge[] {
  return edges.all().filter(({ to }) => to.uid === uid);
}

/** One line for each edge: "fx.t → sBound.freq (90 to 2000)". */
export function describeEdges(): readonly string[] {
  return edges.all().map(describeEdge);
}

function describeEdge({ kind, from, to, map, el }: Edge): string {
  const source = from.address ?? [from.uid, from.channel].filter(Boolean).join(".");
  const target = [to.uid || el.id || el.localName, to.param].filter(Boolean).join(".");
  if (kind !== "signal") return `${source} fires ${target}`;
  return `${source} → ${target}${map?.range ? ` (${map.range.join(" to ")})` : ""}`;
}

onProject("opening", edges.clear);
publish({ velmoraEdges: { resetEdges: edges.clear } });
