/*
 * Builds the dialog that lists connections in words. Edges are grouped by source, and each group
 * has a row for the source and one for each target; names that lead nowhere stand above them. Rows
 * report through `pick` which edges they stand for, and leaving them reports an empty list, so the
 * caller can bring lines forward and put them back.
 */
import type { Edge } from "../../control/edges.ts";
import { problemOf, type Reference } from "../../control/refs.ts";
import { plainId } from "../../parser/speltNames.ts";
import { element } from "../../ui/element.ts";

type Pick = (edges: readonly Edge[]) => void;

/** The connections by what drives them, and names that lead nowhere. `pick` hears which has the pointer or the focus. */
export function makeConnectionList(
  edges: readonly Edge[],
  unresolved: readonly Reference[],
  pick: Pick,
  close: () => void,
): HTMLElement {
  const closeButton = element(
    "button",
    { type: "button", class: "close-button", title: "Close", "aria-label": "Close" },
    "×",
  );
  closeButton.addEventListener("click", close);
  const groups = element("div", { class: "connection-groups" });
  if (unresolved.length > 0) groups.append(makeProblems(unresolved));
  for (const [source, driven] of groupBySource(edges)) groups.append(makeGroup(source, driven, pick));
  if (edges.length === 0) groups.append(element("p", {}, "Nothing in this score drives anything else yet."));
  // pointerleave fires when the pointer leaves the whole block, not between rows. focusout does
  // bubble up from each row, but comes before the next row's focus, so that row's pick has the
  // last word.
  groups.addEventListener("pointerleave", () => pick([]));
  groups.addEventListener("focusout", () => pick([]));
  return element(
    "div",
    { class: "popup connection-list", role: "dialog", "aria-label": "Connections" },
    element("div", { class: "popup-header" }, element("h2", {}, "Connections"), closeButton),
    groups,
  );
}

/**
 * Groups stand in the order in which their sources first appear. An address, where there is one,
 * goes before the uid.
 */
function groupBySource(edges: readonly Edge[]): ReadonlyMap<string, readonly Edge[]> {
  const groups = new Map<string, Edge[]>();
  for (const edge of edges) {
    const source = edge.from.address ?? plainId(edge.from.uid ?? "");
    groups.set(source, [...(groups.get(source) ?? []), edge]);
  }
  return groups;
}

/**
 * The source's row picks all its edges at once, a target's row its own.
 */
function makeGroup(source: string, edges: readonly Edge[], pick: Pick): HTMLElement {
  return element(
    "section",
    {},
    makeRow(source, "", () => pick(edges), "connection-from"),
    ...edges.map((edge) =>
      makeRow(targetOf(edge), rangeOf(edge), () => pick([edge]), `connection-to connection-${edge.kind}`),
    ),
  );
}

function makeRow(name: string, detail: string, pick: () => void, className: string): HTMLElement {
  const row = element("button", { type: "button", class: className }, name, element("span", {}, detail));
  // Neither pointerenter nor focus bubbles, so each row listens for itself.
  row.addEventListener("pointerenter", pick);
  row.addEventListener("focus", pick);
  return row;
}

/**
 * Without a name from the uid, the cue's text up to its bracket serves: `osc(addr:/hit,
 * trig:wheel)` gives `osc`. A parameter follows after a dot, as in `tone.freq`.
 */
function targetOf({ to, cueExpr }: Edge): string {
  const name = plainId(to.uid) || cueExpr.slice(0, cueExpr.indexOf("("));
  return to.param ? `${name}.${to.param}` : name;
}

/**
 * Triggers carry no range and say how they fire. Otherwise a range of 90 and 400 reads `90 – 400`,
 * with the curve after it if there is one, and an edge without a map gives an empty text.
 */
function rangeOf({ kind, from, map }: Edge): string {
  if (kind === "trigger") return "fires in passing";
  if (kind === "signalTrigger") return `fires by ${from.channel}`;
  const range = map?.range?.join(" – ") ?? "";
  return map?.curve ? `${range} ${map.curve}` : range;
}

function makeProblems(unresolved: readonly Reference[]): HTMLElement {
  return element(
    "section",
    { class: "connection-problems" },
    element("h3", {}, "Lead nowhere"),
    ...unresolved.map((reference) =>
      element(
        "p",
        {},
        element("strong", {}, reference.name),
        ` ${problemOf(reference)}: `,
        element("code", {}, reference.cueExpr),
      ),
    ),
  );
}
