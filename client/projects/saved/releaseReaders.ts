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

/** What the cues of an element have read of their drawing, and go by since. */
interface Footing {
  /** Without a `uid:`, they go by it on all screens. */
  readonly id: string;
  /** What bears the names that stand in them; null where nobody does. */
  readonly named: readonly (Element | null)[];
  /** The shapes whose drawing they have read, and how these lie there. */
  readonly shapes: ReadonlyMap<Element, string>;
}

/** By the elements that carry the cues. */
type Footings = ReadonlyMap<Element, Footing>;

/**
 * Ends the cues that go by shapes which are about to be drawn otherwise: what they have made of these must not be taken for
 * what was drawn. Asked after that, the answer tells whose cues begin anew: theirs, and those that would read something else.
 */
export function releaseReaders(drawing: Element, shapes: readonly Element[]): () => Element[] {
  const before = readFootings(drawing);
  const readers = [...before.keys()].filter((element) =>
    shapes.some((shape) => before.get(element)!.shapes.has(shape)),
  );
  for (const element of readers) endCueScope(element);
  return () => {
    const now = readFootings(drawing);
    const others = [...before.keys()].filter(
      (element) => now.has(element) && !isSame(before.get(element)!, now.get(element)!),
    );
    return [...readers, ...others];
  };
}

function isSame(one: Footing, other: Footing): boolean {
  return (
    one.id === other.id &&
    one.named.every((shape, at) => shape === other.named[at]) &&
    [...one.shapes].every(([shape, lie]) => other.shapes.get(shape) === lie)
  );
}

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
  const lieOf = once(measureLie);
  const areRead = once(readDrawing);
  return new Map(
    Array.from(texts, ([element, text]) => {
      const named = namesIn(text).map(find);
      // Only there a cue goes by all that is drawn around its element.
      const around = text.includes("scatter") ? authoredParent(element) : null;
      const shapes = areRead(text) ? [element, ...named, around] : [];
      const lies = shapes.flatMap((shape) => (shape ? [[shape, lieOf(shape)] as const] : []));
      return [element, { id: element.id, named, shapes: new Map(lies) }];
    }),
  );
}

/** Whether any of these cues does. */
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
