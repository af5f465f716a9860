import { onMeasuring } from "../engine/scanHooks.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { CARRIAGE, isWrapper } from "../score/authoredParent.ts";
import { drawnBoxOf } from "../score/boxes/boxOf.ts";
import { matrixBetween } from "../score/boxes/drawnMatrix.ts";
import { carryDragged, ownDisplacementOf } from "../score/dragging.ts";
import { DRAGGABLE } from "../score/dragToken.ts";
import { holdsMotion, measureAtRest } from "../score/motion.ts";
import { scopeOf } from "../state/cueScope.ts";

/**
 * Animations move groups that are put around an element, never the element itself: its own transform stays as the
 * drawing program has written it, and a turn, a growth and a journey add up.
 *
 * A group keeps its wrappers inside, any other element has them around it. Outermost what carries it along a path,
 * then the journey, then what performers drag, then the base, then one for each kind.
 */
const SVG = "http://www.w3.org/2000/svg";
const BASE = "velmora-anim";
/** Finds the group that carries an element on its journeys, from inside it. */
export const MOVER = `.${BASE}-trans`;

/** By element, the wrapper of each kind; "" is the base. */
const wrappers = new WeakMap<Element, Map<string, SVGGElement>>();
/** Wrappers that were made here. Others stand in the file, copied there with an element. */
const made = new WeakSet<Element>();
const centres = new WeakMap<Element, DOMPoint>();

/** The base wrapper, or the one of a kind inside it. An element that stands nowhere is its own. */
export function ensureAnimWrapper(el: SVGElement, kind = ""): SVGElement {
  const known = wrappers.get(el)?.get(kind);
  if (known && (kind === "" || known.isConnected)) return known;
  const wrapper = kind === "" ? makeBase(el) : makeInner(el, kind);
  return wrapper ? remember(el, kind, wrapper) : el;
}

/** Keeps a wrapper until the element's cues go, so that what is read of the drawing next finds it as it was drawn. */
function remember(el: SVGElement, kind: string, wrapper: SVGGElement): SVGGElement {
  const own = wrappers.get(el);
  wrappers.set(el, (own ?? new Map()).set(kind, wrapper));
  if (!own) scopeOf(el).add(() => unwrap(el));
  return wrapper;
}

function unwrap(el: SVGElement): void {
  const own = [...(wrappers.get(el)?.values() ?? [])];
  wrappers.delete(el);
  if (el instanceof SVGGraphicsElement && el.hasAttribute(DRAGGABLE)) carryDragged(el, el);
  for (const wrapper of own) if (made.has(wrapper)) wrapper.replaceWith(...wrapper.childNodes);
}

function makeBase(el: SVGElement): SVGGElement | null {
  if (el.localName === "g") {
    const host = wrappers.get(el)?.get(CARRIAGE) ?? wrapperIn(el, CARRIAGE) ?? el;
    return wrapperIn(host, BASE) ?? wrapContent(host, BASE);
  }
  const parent = el.parentElement;
  if (parent instanceof SVGGElement && parent.classList.contains(BASE) && !made.has(parent)) return parent;
  if (!parent) return null;
  const base = wrapElement(el, BASE);
  if (el.hasAttribute(DRAGGABLE)) carryDragged(el, remember(el, "drag", wrapElement(base, `${BASE}-drag`)));
  return base;
}

/** A kind that comes later encloses those before it. */
function makeInner(el: SVGElement, kind: string): SVGGElement | null {
  const base = ensureAnimWrapper(el);
  const name = `${BASE}-${kind}`;
  return base === el ? null : (wrapperIn(base, name) ?? wrapContent(base, name));
}

/** The group that carries an element on its journeys, outside of all others but a path motion's. */
export function ensureMover(el: SVGElement): SVGElement {
  const known = moverOf(el);
  if (known) return known;
  return remember(el, "trans", wrapElement(outermostOf(el), `${BASE}-trans`));
}

/** The group that carries an element along a path. */
export function ensureCarriage(el: SVGElement): SVGElement {
  const known = wrappers.get(el)?.get(CARRIAGE);
  if (known?.isConnected) return known;
  const carriage = el.localName === "g" ? (wrapperIn(el, CARRIAGE) ?? wrapContent(el, CARRIAGE)) : around(el);
  return remember(el, CARRIAGE, carriage);
}

/** What holds its carriage, or will hold it: a group keeps it inside. */
export function carriageHolderOf(el: SVGElement): Element | null {
  if (el.localName === "g") return el;
  const known = wrappers.get(el)?.get(CARRIAGE);
  return (known?.isConnected ? known : outermostOf(el)).parentElement;
}

function around(el: SVGElement): SVGGElement {
  const outermost = outermostOf(el);
  const parent = outermost.parentElement;
  const isThere = parent instanceof SVGGElement && parent.classList.contains(CARRIAGE);
  return isThere ? parent : wrapElement(outermost, CARRIAGE);
}

/** The element with its wrappers. One that holds others as well moves the group that they are in. */
function outermostOf(el: Element): Element {
  const parent = el.parentElement;
  return parent && isWrapper(parent) && parent.childElementCount === 1 ? outermostOf(parent) : el;
}

/** Where a group's elements stand: within its wrappers, once it is moved. */
export function contentOf(group: Element): Element {
  const own = [...(wrappers.get(group)?.values() ?? [])];
  let host = group;
  for (let inner = own.find(isInHost); inner; inner = own.find(isInHost)) host = inner;
  return host;

  function isInHost(wrapper: Element): boolean {
    return wrapper.parentElement === host;
  }
}

/** What holds its mover, or will hold it. */
export function moverHolderOf(el: SVGElement): Element | null {
  return (moverOf(el) ?? outermostOf(el)).parentElement;
}

function moverOf(el: SVGElement): SVGGElement | undefined {
  const known = wrappers.get(el)?.get("trans");
  return known?.isConnected ? known : undefined;
}

/** One that stands in the file. Those made here belong to the elements in them. */
function wrapperIn(host: Element, name: string): SVGGElement | null {
  const found = [...host.children].find(
    (child) => child.localName === "g" && child.classList.contains(name) && !made.has(child),
  );
  return found instanceof SVGGElement ? found : null;
}

function wrapContent(host: Element, name: string): SVGGElement {
  const wrapper = makeGroup(name);
  wrapper.append(...host.childNodes);
  host.append(wrapper);
  return wrapper;
}

function wrapElement(element: Element, name: string): SVGGElement {
  const wrapper = makeGroup(name);
  element.before(wrapper);
  wrapper.append(element);
  return wrapper;
}

function makeGroup(name: string): SVGGElement {
  const group = document.createElementNS(SVG, "g");
  group.classList.add(name);
  made.add(group);
  return group;
}

/** The middle of the element as it was drawn, in the units of its wrappers; null while it has no size. */
export function centreOf(el: SVGGraphicsElement): DOMPoint | null {
  const known = centres.get(el);
  if (known) return known;
  const { x, y, width, height } = holdsMotion(el) ? measureAtRest(el, () => drawnBoxOf(el)) : drawnBoxOf(el);
  if (width === 0 && height === 0) return null;
  const middle = new DOMPoint(x + width / 2, y + height / 2);
  const moved = ownDisplacementOf(el);
  const placed = new DOMMatrix().translateSelf(-moved.x, -moved.y).multiplySelf(toParent(el));
  const centre = el.localName === "g" ? middle : middle.matrixTransform(placed);
  centres.set(el, centre);
  // By the time that its cues are read anew, its drawing may have been changed.
  scopeOf(el).add(() => centres.delete(el));
  return centre;
}

function toParent(el: SVGGraphicsElement): DOMMatrix {
  const parent = el.parentElement;
  return (parent instanceof SVGGraphicsElement && matrixBetween(el, parent)) || new DOMMatrix();
}

// Before anything is wrapped or moved, so that one layout serves a whole score.
onMeasuring((found) => {
  for (const { element, cue } of found)
    if (CUE_KINDS[cue.type].animates && element instanceof SVGGraphicsElement) centreOf(element);
});
