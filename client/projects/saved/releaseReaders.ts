import { cueTextOf } from "../../engine/cueText.ts";
import { behaviourOf } from "../../engine/defineCue.ts";
import { cuesIn, writtenUids } from "../../parser/cueId.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { readStrictly } from "../../parser/parseCue.ts";
import { shapesNamed } from "../../parser/shapesNamed.ts";
import { authoredParent } from "../../score/authoredParent.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { drawnMatrix } from "../../score/boxes/drawnMatrix.ts";
import { shapeNamed } from "../../score/drawnName.ts";
import { isRendered } from "../../score/isRendered.ts";
import { shapeData } from "../../score/paths/shapeData.ts";
import { endCueScope } from "../../state/cueScope.ts";
import { areHandsAtWork } from "../../ui/pressedPointers.ts";

/** What the cues of an element have read of their drawing, and go by since. */
interface Footing {
  /** Without a `uid:`, they go by it on all screens. */
  readonly id: string;
  /** What bears the names that stand in them; null where nobody does. */
  readonly named: readonly (Element | null)[];
  /** The shapes of which they have read how they are drawn. */
  readonly shapes: readonly Element[];
}

/** By the elements that carry the cues. */
type Footings = ReadonlyMap<Element, Footing>;

/**
 * Ends the cues that go by shapes which are about to be drawn otherwise: what they have made of these must not be taken for
 * what was drawn. Asked after that, the answer tells whose cues begin anew: theirs, and those that would read something else.
 * `parents` lose or get others.
 */
export function releaseReaders(
  drawing: Element,
  changing: readonly Element[],
  parents: readonly Element[],
): () => Element[] {
  const before = readFootings(drawing);
  const isChanging = new Set(changing);
  const readers = [...before.keys()].filter((element) =>
    before.get(element)!.shapes.some((shape) => isChanging.has(shape)),
  );
  for (const element of readers) endCueScope(element);
  // From here on, these carry nothing along any more.
  const mayChange = nearTo(changing, parents);
  const lieBefore = measureLies(before, mayChange);
  return () => {
    const now = readFootings(drawing);
    const lieNow = measureLies(now, mayChange);
    const isUnsettled = (element: Element) => {
      const [one, other] = [before.get(element)!, now.get(element)];
      return (
        other !== undefined &&
        (one.id !== other.id ||
          one.named.some((shape, at) => shape !== other.named[at]) ||
          one.shapes.some((shape) => lieBefore.get(shape) !== lieNow.get(shape)))
      );
    };
    return [...readers, ...[...before.keys()].filter(isUnsettled)];
  };
}

/** Between two looks at whether a hand has let go. */
const LOOK_MS = 100;
/** Not every press is heard to end. */
const LONGEST_HOLD_MS = 30_000;

/** Waits for whoever may hold a pad or a fader that will begin anew once these are changed. */
export async function untilLetGo(drawing: Element, changing: readonly Element[]): Promise<void> {
  const mayChange = nearTo(changing, []);
  const isConcerned = ([element, { shapes }]: readonly [Element, Footing]) =>
    HANDLE.test(cueTextOf(element) ?? "") && shapes.some(mayChange);
  const latest = performance.now() + LONGEST_HOLD_MS;
  while (areHandsAtWork() && performance.now() < latest && [...readFootings(drawing)].some(isConcerned)) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
    if (!drawing.isConnected) throw new Error("The drawing was closed before its save came to the screen.");
  }
}

const HANDLE = /\bcontrolXY\s*\(|\btrig\s*:\s*["']?touch\b/;

function readFootings(drawing: Element): Footings {
  const texts = new Map<Element, string>();
  for (const element of drawing.querySelectorAll("[data-velmora]")) {
    const text = cueTextOf(element);
    if (text) texts.set(element, text);
  }
  const bearers = new Map<string, Element>();
  for (const [element, text] of texts) for (const uid of writtenUids(text)) bearers.set(uid, element);

  const find = once((name: string) => shapeNamed(drawing, name) ?? bearers.get(name) ?? null);
  const namesIn = once((text: string) => shapesNamed(text).map(({ id }) => id));
  const areRead = once(readDrawing);
  return new Map(
    Array.from(texts, ([element, text]) => {
      const named = namesIn(text).map(find);
      // Only there a cue goes by all that is drawn around its element.
      const around = text.includes("scatter") ? authoredParent(element) : null;
      const shapes = areRead(text) ? [element, ...named, around].filter((shape) => shape !== null) : [];
      return [element, { id: element.id, named, shapes }];
    }),
  );
}

/** Whether a shape may lie otherwise once these are changed. Measuring all of a large score would hold up whoever plays it. */
function nearTo(changing: readonly Element[], parents: readonly Element[]): (shape: Element) => boolean {
  // Rules of style may concern any.
  if ([...changing, ...parents].some((each) => each.closest("style, defs"))) return () => true;
  const within = new Set(changing);
  const around = new Set<Element>();
  for (const each of [...changing, ...parents])
    for (let at: Element | null = each; at && !around.has(at); at = at.parentElement) around.add(at);
  const isWithin = (shape: Element | null): boolean =>
    shape !== null && (within.has(shape) || isWithin(shape.parentElement));
  // A clone may stand anywhere.
  const holdsClone = (shape: Element) => shape.localName === "use" || shape.querySelector("use") !== null;
  return (shape) => around.has(shape) || isWithin(shape) || holdsClone(shape);
}

function measureLies(
  footings: Footings,
  mayChange: (shape: Element) => boolean,
): ReadonlyMap<Element, string> {
  const shapes = new Set([...footings.values()].flatMap((footing) => footing.shapes.filter(mayChange)));
  return new Map(Array.from(shapes, (shape) => [shape, measureLie(shape)]));
}

/** Whether any of these cues reads its drawing. */
function readDrawing(text: string): boolean {
  return cuesIn(text).some((cue) => {
    try {
      const { tree } = readStrictly(cue);
      return behaviourOf(tree.type)?.readsDrawing === true || cueParameter(tree, "pin") !== undefined;
    } catch {
      // What nobody can read has read nothing.
      return false;
    }
  });
}

function measureLie(shape: Element): string {
  if (!(shape instanceof SVGGraphicsElement)) return "";
  const { x, y, width, height } = boxOf(shape);
  const outline = shape instanceof SVGGeometryElement ? shapeData(shape) : "";
  return [isRendered(shape), x, y, width, height, drawnMatrix(shape), outline].join(" ");
}

function once<Key, Answer>(ask: (key: Key) => Answer): (key: Key) => Answer {
  const answers = new Map<Key, Answer>();
  return (key) => {
    if (!answers.has(key)) answers.set(key, ask(key));
    return answers.get(key)!;
  };
}
