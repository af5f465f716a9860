import { makeListeners } from "../../../core/listeners.ts";
import { makeScope, type Scope } from "../../../core/scope.ts";
import { registerEscapeLayer } from "../../../ui/escape.ts";
import { tellSwitched } from "../../../ui/switches.ts";

/** What a press on the notes of a score means, but to play them: their looks are edited, or new ones are written. */
export type NotationMode = "edit" | "create";

let mode: NotationMode | null = null;
const changes = makeListeners<[mode: NotationMode | null]>("[notation] A mode did not change:");

export const onNotationMode = changes.add;

export const isNotationEditModeOn = (): boolean => mode === "edit";
export const isNotationCreateModeOn = (): boolean => mode === "create";
/** Whether a press on a note edits or writes. No note plays then. */
export const areNotesInHand = (): boolean => mode !== null;

export function setNotationMode(next: NotationMode | null): void {
  if (next === mode) return;
  mode = next;
  document.body.classList.toggle("notation-editing", mode !== null);
  document.body.classList.toggle("notation-creating", mode === "create");
  changes.tell(mode);
  tellSwitched();
}

/** Makes a mode. `begin` has a scope that ends with it. Answers what switches it. */
export function offerNotationMode(own: NotationMode, begin: (scope: Scope) => void): () => void {
  const isOn = () => mode === own;
  const toggle = () => setNotationMode(isOn() ? null : own);
  let scope: Scope | undefined;
  changes.add(() => {
    scope?.dispose();
    scope = isOn() ? makeScope() : undefined;
    if (scope) begin(scope);
  });
  registerEscapeLayer({ id: `notation-${own}-mode`, tier: "mode", isActive: isOn, dismiss: toggle });
  return toggle;
}
