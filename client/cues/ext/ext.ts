/*
 * Reads an `ext` cue into a function path, an event and further parameters, and calls that
 * function of the project's scripts when the event happens. A load cue looks for its function
 * repeatedly until the scripts have come; the other events get a listener that lives in a scope of
 * its own. Finding and firing a cue take the same way, so `listening` remembers the scope by
 * element, function and event, and a repeated cue replaces its listener.
 */
import { velmoraParamBus } from "../../control/paramBus.ts";
import { publish } from "../../core/pageGlobals.ts";
import { runWithin } from "../../core/runAfter.ts";
import type { Scope } from "../../core/scope.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { callExtension, getExtensionFunction } from "../../files/projectExtensions.ts";
import type { CueArg, CueOf, CueParams } from "../../parser/ast.ts";
import { cueEditor } from "../../state/cueEditor.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { drawingScope } from "../../state/project.ts";
import { keepPresses } from "../../ui/ownPresses.ts";
import { clickFields, customFields, playFields, selectFields } from "./eventFields.ts";

/** `ext(fn:confetti.burst, on:click)` calls a function of the project's own scripts when something happens. */
interface ExtCall {
  readonly path: string;
  readonly event: string;
  /** Further parameters, which the function gets under their names. */
  readonly extras: CueParams;
}

/** Extensions load after the score; the wait grows with each look for the function. */
const FIRST_LOOK_MS = 150;
/**
 * The last look comes after 150 ms and twenty waits of 100, 150 and so on up to 1050 ms, about
 * 11.65 s in all.
 */
const MOST_LOOKS = 21;
const waitAfter = (look: number) => 100 + 50 * look;

/** What listens, by its element and then by function and event: a cue that fires again does not listen twice. */
const listening = new Map<Element | null, Map<string, Scope>>();

function handleExtCue(cue: CueOf<"cueExt">, element: Element | null = null): void {
  const call = readCall(cue.args);
  if (!call) {
    console.warn("[ext] No function specified in cue:", cue);
    return;
  }
  const { path, event, extras } = call;
  // Later spreads win: a cue parameter replaces a standard field of the same name, and what the
  // event brings replaces both.
  const run = (fields: object = {}) => {
    const standard = { event, element, fnPath: path, paramBus: velmoraParamBus };
    callExtension(path, { ...standard, ...extras, ...fields });
  };
  if (event === "load") callOnceLoaded(path, element, run);
  else listen(call, element, run);
}

function readCall(args: readonly CueArg[]): ExtCall | null {
  let path = "";
  let event = "load";
  const extras: Record<string, CueParams[string]> = {};
  for (const { type, value } of args) {
    if (type === "fn" || type === "function") path = String(value ?? "").trim();
    else if (type === "on" || type === "trigger") event = String(value);
    else extras[type] = value;
  }
  // Without a path from `fn:`, the first argument's value serves if it is a string. When that
  // gives nothing either, the result is null and the caller warns.
  const first = args[0]?.value;
  path ||= typeof first === "string" ? first : "";
  return path ? { path, event, extras } : null;
}

/**
 * Even a function that is already there is called only after the first wait.
 */
function callOnceLoaded(path: string, element: Element | null, run: () => void): void {
  const scope = scopeOf(element);
  const look = (count: number) => {
    if (getExtensionFunction(path)) run();
    else if (count + 1 < MOST_LOOKS) wait(waitAfter(count), count + 1);
    else console.warn(`[ext] on:load gave up waiting for ${path}`);
  };
  const wait = (ms: number, count: number) => runWithin(scope, ms, () => look(count));
  wait(FIRST_LOOK_MS, 0);
}

function listen({ path, event }: ExtCall, element: Element | null, run: (fields: object) => void): void {
  const key = `${path}:${event}`;
  // The last one to end takes the element's map with it.
  listening.get(element)?.get(key)?.dispose();
  // Read after the dispose above, which may have dropped the element's map from `listening`; a map
  // fetched earlier could be filled while nothing refers to it any more.
  const known = listening.get(element) ?? new Map<string, Scope>();
  listening.set(element, known);
  // A child scope lets this listener be replaced alone, without ending whatever else belongs to
  // the element or the drawing.
  const scope = (element ? scopeOf(element) : drawingScope())?.child();
  if (!scope) return;
  known.set(key, scope);
  scope.add(() => {
    known.delete(key);
    if (known.size === 0) listening.delete(element);
  });

  const { signal } = scope;
  const onWindow = (name: string, fields: (event: Event) => object) =>
    window.addEventListener(name, (happened) => run(fields(happened)), { signal });
  // A click is heard on the element itself and needs one; the rest is heard on the window, where
  // an unlisted word such as `bell` is taken as the event's own name.
  switch (event) {
    case "click":
      if (element) listenForClicks(element, scope, run);
      break;
    case "select":
      onWindow("velmora:group-selected", selectFields);
      break;
    case "play":
    case "stop":
      onWindow(`velmora:${event}`, () => playFields(event === "play"));
      break;
    default:
      onWindow(event, customFields);
  }
}

function listenForClicks(element: Element, scope: Scope, run: (fields: object) => void): void {
  keepPresses(element, scope, "1");
  const answer = (event: Event) => {
    // Asked at each click, so that opening or closing the inspector takes effect without listening
    // anew.
    if (!cueEditor.dslInspectorActive) run(clickFields(event));
  };
  element.addEventListener("click", answer, { signal: scope.signal });
}

function cleanupExtListeners(): void {
  // Both levels are copied first, because each dispose deletes from the maps that are being
  // walked.
  for (const scopes of [...listening.values()]) for (const scope of [...scopes.values()]) scope.dispose();
  console.log("[ext] Cleaned up all extension listeners");
}

defineCue("cueExt", {
  found({ cue, element }) {
    handleExtCue(cue, element);
    return undefined;
  },
  fire: (cue, { element }) => handleExtCue(cue, element),
});
publish({ cleanupExtListeners });
