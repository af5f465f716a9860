/*
 * Finds or copies the element that turns a handle and makes it movable. A shared knob is looked up
 * once, hidden, and cloned for each handle that asks; when the scope ends the copies go and the
 * template shows again.
 */
import type { Scope } from "../../core/scope.ts";
import { makeMovable } from "./movable.ts";
import type { Knob } from "./padHandle.ts";
import type { KnobSettings } from "./padSettings.ts";

type Find = (id: string) => SVGGraphicsElement | null;

/** Gives handles what turns them: an element of their own, or a copy of the one that is drawn for all. */
export function makeKnobs(find: Find, scope: Scope): (settings: KnobSettings | null) => Knob | null {
  const templates = new Map<string, SVGGraphicsElement | null>();

  function templateOf(id: string): SVGGraphicsElement | null {
    // `undefined` means not yet looked for, null looked for in vain, so a missing template is
    // warned of once.
    const known = templates.get(id);
    if (known !== undefined) return known;
    const template = find(id);
    templates.set(id, template);
    if (!template) {
      console.warn("[controlXY] shared rotation handle not found: ", id);
      return null;
    }
    const { display } = template.style;
    template.style.display = "none";
    scope.add(() => {
      template.style.display = display;
    });
    return template;
  }

  function copyOf(id: string): SVGGraphicsElement | null {
    const template = templateOf(id);
    const copy = template?.cloneNode(true);
    if (!(copy instanceof SVGGraphicsElement)) return null;
    copy.removeAttribute("id");
    // The template is hidden by now, and the clone took that style along.
    copy.style.display = "";
    copy.classList.add("controlxy-shared-handle-clone");
    // Beside the template, so that it is drawn in the same coordinates. `makeMovable` needs this
    // parent too.
    template?.parentElement?.append(copy);
    scope.add(() => copy.remove());
    return copy;
  }

  return (settings) => {
    if (!settings) return null;
    const { id, isShared, mode, range } = settings;
    const element = isShared ? copyOf(id) : find(id);
    // For a shared knob `templateOf` has warned already.
    if (!element && !isShared) console.warn("[controlXY] rotation handle element not found: ", id);
    const movable = element && makeMovable(element, scope);
    return movable && { movable, mode, range };
  };
}
