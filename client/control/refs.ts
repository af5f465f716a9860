import { publish } from "../core/pageGlobals.ts";
import { onProject } from "../state/projectLife.ts";
import { makeElementRecords } from "./elementRecords.ts";
import { readNumber } from "./paramBus.ts";

/** What is wrong with a reference that leads nowhere, by what it refers to. */
const PROBLEMS = {
  /** A value that is followed, "uid.channel". */
  signal: "names nothing in this score",
  /** The uid of an object that fires the cue. */
  trig: "names nothing in this score",
  /** A bound parameter, "cue.parameter". */
  port: "cannot follow a signal",
  /** What was meant for a signal, as written. */
  form: "names no signal, which takes a uid, a dot and a channel",
} as const;

export function problemOf({ kind }: Reference): string {
  return PROBLEMS[kind];
}

/** A name in a cue that stands for something elsewhere in the score. */
export interface Reference {
  readonly kind: keyof typeof PROBLEMS;
  readonly name: string;
  readonly el: Element;
  /** The cue's text. */
  readonly cueExpr: string;
  /** The parameter that follows the signal. */
  readonly param?: string;
}

interface NotedReference extends Reference {
  /** Gives something as long as the name has a meaning. */
  readonly resolve: (findByUid: UidLookup) => unknown;
}

type UidLookup = (uid: string) => unknown;

/** Sources of signals without an element: the playhead, and the sound input. */
const SYSTEM_SOURCES: ReadonlySet<string> = new Set(["transport", "adc"]);

const references = makeElementRecords<NotedReference>();
let findElement: UidLookup = () => true;

/** Until it is known how to find an element by its uid, no uid counts as missing. */
export function setUidResolver(lookup: UidLookup): void {
  findElement = lookup;
}

/** Begins a scan of a drawing: the references found there before are forgotten. */
export function beginRefScan(root: Element): void {
  references.begin(root);
}

export function noteSignalRef(
  ref: { readonly source: string; readonly channel: string },
  el: Element,
  cueExpr: string,
  param?: string,
): void {
  const { source, channel } = ref;
  const name = `${source}.${channel}`;
  references.add({
    kind: "signal",
    name,
    el,
    cueExpr,
    ...(param !== undefined && { param }),
    // What has spoken from outside is no element of the score.
    resolve: (findByUid) => SYSTEM_SOURCES.has(source) || readNumber(name) !== undefined || findByUid(source),
  });
}

/** Notes a reference that is judged when somebody asks: its object may come later in the same scan. */
export function noteRef(reference: Reference & { readonly resolve: () => unknown }): void {
  references.add(reference);
}

/** To be called when an element's cue changes or goes. */
export function dropRefsFor(element: Element): void {
  references.dropFor(element);
}

/** The references that lead nowhere as the score stands now. */
export function getUnresolvedRefs(): readonly Reference[] {
  return references.all().filter(({ resolve }) => !resolve(findElement));
}

const reported = new WeakSet<Reference>();

/** Tells the composer, once a scan is over, what it has not been told yet. */
export function reportUnresolvedRefs(): void {
  for (const reference of getUnresolvedRefs()) {
    if (reported.has(reference)) continue;
    reported.add(reference);
    console.warn(`[refs] "${reference.name}" ${problemOf(reference)}: ${reference.cueExpr}`);
  }
}

onProject("opening", references.clear);
publish({ velmoraRefs: { resetRefs: references.clear } });
