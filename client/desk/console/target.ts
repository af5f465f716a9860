/*
 * Keeps the target on which console cues run, and shows it beside the input field. A page with a
 * score holds the element itself, while a dedicated view holds just its id, so the two have
 * separate variables. Typed text goes through resolveTarget, which ends in setTarget or
 * selectRemotely, and clearTarget empties both. Callers ask resolveCurrentTarget for an element
 * and remoteTarget for an id.
 */
import { isAtWork } from "../../animation/course.ts";
import { runningAnimations, velmoraAnimRegistry } from "../../animation/registry.ts";
import { kindOf, nameForPeople } from "../../score/drawnName.ts";
import { isDedicatedView } from "../../state/view.ts";
import { element } from "../../ui/element.ts";
import { logOutput } from "./consoleLog.ts";
import { inOneLine } from "./expressions.ts";
import { findTarget, findUidWith } from "./findTarget.ts";

const SUGGESTIONS = "livecode-element-list";

export const suggestions = element("datalist", { id: SUGGESTIONS });
export const targetInput = element("input", {
  type: "text",
  class: "livecode-target",
  list: SUGGESTIONS,
  placeholder: "uid or element id",
  autocapitalize: "off",
  autocomplete: "off",
  spellcheck: "false",
  "aria-label": "Target",
});
export const targetInfo = element("div", { class: "livecode-target-info" });

/** The element on which cues run that need one. */
let selectedElement: Element | null = null;

/** The id of that element in a window without a score, which knows only its name. */
let selectedTargetId = "";

/**
 * A selected id goes before what stands in the field.
 */
export const remoteTarget = (): string => selectedTargetId || targetInput.value.trim();

export function resolveTarget(text: string): void {
  if (!text) {
    clearTarget();
    return;
  }
  // There is no score to search here, so the text is taken as it stands, unchecked.
  if (isDedicatedView()) {
    selectRemotely(text);
    logOutput(`target: ${text}`);
    return;
  }
  const exact = findTarget(text);
  // The text may be an id or uid that findTarget knows, or something from which findUidWith gets a
  // uid. The registry then gives the element for that uid.
  const uid = exact ? text : findUidWith(text);
  const found = exact ?? (uid && velmoraAnimRegistry[uid]?.el);
  if (!found || !uid) {
    logOutput(`target not found: ${text}`, "err");
    return;
  }
  // The field is completed to the full uid, so that resolving it again later finds the same
  // element.
  if (!exact) targetInput.value = uid;
  setTarget(found, uid);
}

export function selectRemotely(targetId: string): void {
  selectedTargetId = targetId;
  targetInfo.textContent = targetId;
}

/**
 * The old element loses its class before the new one gets it; the other way round, selecting the
 * same element twice would leave it unmarked.
 */
export function setTarget(target: Element, label: string): void {
  selectedElement?.classList.remove("livecode-selected");
  selectedElement = target;
  target.classList.add("livecode-selected");
  targetInfo.replaceChildren(...describe(target));
  logOutput(`target: ${label}`);
}

export function clearTarget(): void {
  selectedElement?.classList.remove("livecode-selected");
  selectedElement = null;
  selectedTargetId = "";
  targetInput.value = "";
  targetInfo.replaceChildren();
}

/** What was typed counts until something is selected. A score that is read again has new elements. */
export function resolveCurrentTarget(): Element | null {
  // An element that has left the document is dropped, and the typed text is looked up afresh.
  // resolveTarget sets selectedElement through setTarget; if it finds nothing, the answer stays
  // null.
  if (!selectedElement?.isConnected) {
    selectedElement = null;
    const typed = targetInput.value.trim();
    if (typed) resolveTarget(typed);
  }
  return selectedElement;
}

/** The cue that an element carries, in one line; empty for none. */
export function writtenCueOf(target: Element): string {
  // An attribute that is present wins even when empty. An id counts as a cue only if it has a
  // parenthesis.
  return inOneLine(target.getAttribute("data-velmora") ?? (target.id.includes("(") ? target.id : ""));
}

function describe(target: Element): (Node | string)[] {
  const name = nameForPeople(target);
  const uid = target.getAttribute("data-anim-uid") ?? "";
  const cfg = velmoraAnimRegistry[uid]?.cfg;
  // Either sign is enough: the uid is among the running animations, or its registered
  // configuration is at work.
  const isRunning = runningAnimations.has(uid) || (cfg !== undefined && isAtWork(cfg));
  return [
    element("b", {}, kindOf(target)),
    name && ` “${name}”`,
    ...(uid ? [" uid=", element("b", {}, uid)] : []),
    cfg ? ` [${cfg.kind}]` : "",
    isRunning ? " (running)" : "",
  ];
}
