/*
 * Turns a cue into a pad in two steps. When the cue is found or fired, its settings are read and
 * checked, and a usable pad joins a waiting list. The layout watcher then builds the pads whose
 * bounds have come to be shown and drops those whose scope has ended in the meantime.
 */
import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { defineCue } from "../../engine/defineCue.ts";
import type { ArgsOf } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { buildPad, elementWithin } from "./buildPad.ts";
import { type PadSettings, readPad } from "./padSettings.ts";

/** Nothing can be measured before it is shown, such as a pad in a hidden layer. */
interface WaitingPad {
  readonly bounds: SVGGraphicsElement;
  readonly settings: PadSettings;
  readonly scope: Scope;
}

let waiting: WaitingPad[] = [];
/**
 * The scope for which an element was last taken up. Once that scope has ended, the element gets
 * another and may begin again.
 */
const begun = new WeakMap<Element, Scope>();

/**
 * `controlXY(uid:wind, touchpt:kite)` makes drawn elements a control surface that is there as long as its drawing. The
 * playhead never meets it. Asked for again, it stays as it is.
 */
export function handleControlXYCue(element: Element, args: ArgsOf<"cueControlXY"> = []): void {
  const scope = scopeOf(element);
  if (begun.get(element) === scope) return;
  // Noted before the checks, so a faulty cue warns once and not at each call.
  begun.set(element, scope);
  const settings = readPad(lastOfEach(args), element.id);
  const bounds = settings.bounds === null ? element : elementWithin(element, settings.bounds);
  if (!settings.uid) console.warn("[controlXY] Missing uid");
  else if (!element.closest("svg")) console.warn("[controlXY] No parent SVG found");
  else if (!(bounds instanceof SVGGraphicsElement))
    console.warn("[controlXY] bounds element not found:", settings.bounds ?? element.id);
  else if (!settings.handles.some(({ id }) => id)) console.warn("[controlXY] Missing touchpt parameter");
  else waiting.push({ bounds, settings, scope });
}

watchLayout(() => {
  if (waiting.length === 0) return undefined;
  waiting = waiting.filter(({ scope }) => !scope.signal.aborted);
  // An element that is not rendered has no client rects.
  const shown = waiting.filter(({ bounds }) => bounds.getClientRects().length > 0);
  if (shown.length === 0) return undefined;
  return () => {
    // Taken off the list before building, so a pad that fails is not tried again in the next
    // frame.
    waiting = waiting.filter((pad) => !shown.includes(pad));
    for (const { bounds, settings, scope } of shown) {
      // One pad that fails must not keep the others from being built.
      try {
        buildPad(bounds, settings, scope);
      } catch (error) {
        console.error("[controlXY] activation failed:", error);
      }
    }
  };
});

defineCue("cueControlXY", {
  readsDrawing: true,
  found({ element, cue }) {
    handleControlXYCue(element, cue.args);
    return "taken";
  },
  fire: ({ args }, { element }) => element && handleControlXYCue(element, args),
});
