import { cueInName, isBlockName, nameThat } from "../parser/speltNames.ts";
import { makeInert } from "./drawing/makeInert.ts";
import { renameReferences } from "./drawing/references.ts";

/**
 * Signs that something in a drawing may run, or hide behind names for other characters. Most have none, and to look
 * through all attributes of a large one takes longer than to parse it.
 */
const MAY_RUN =
  /\bon\w+\s*=|srcdoc|script|&(?!(?:amp|lt|gt|quot|apos);)|<!(?:ATTLIST|ENTITY)|www\.w3\.org\/1999\/xhtml/i;

/** Signs that a drawing program has kept a name that stands for a cue elsewhere than in an id. */
const HAS_SPELT_NAMES =
  /_x28_|(?:data-name|serif:id|inkscape:label)\s*=\s*["'][^"'(]*\(|\sid\s*=\s*["'](?:[^"']*:[^"']*_|(?:re)?use_[^"']*_(?:_self)?)["']/;

/** Reads a drawing's text into a picture that runs nothing; throws when it holds none. */
export function parseScore(text: string): SVGSVGElement {
  const parsed = new DOMParser().parseFromString(text, "image/svg+xml");
  const problem = parsed.querySelector("parsererror div") ?? parsed.querySelector("parsererror");
  if (problem) throw new Error(`The drawing does not parse: ${plainly(problem)}`);
  const svg = parsed.querySelector("svg");
  if (!svg) throw new Error("No <svg> root found in loaded file");
  if (!(svg instanceof SVGSVGElement)) {
    throw new Error('The drawing\'s <svg> needs xmlns="http://www.w3.org/2000/svg" to be shown');
  }
  if (MAY_RUN.test(text)) makeInert(svg);
  if (HAS_SPELT_NAMES.test(text)) readSpeltNames(svg);
  return svg;
}

/** From here on, all find those cues and blocks where other programs have them. */
function readSpeltNames(svg: Element): void {
  const renamed: [string, string][] = [];
  for (const element of svg.querySelectorAll("*")) {
    const attribute = (name: string) => element.getAttribute(name);
    const cue = cueInName(attribute);
    if (cue && cue !== element.id && !attribute("data-velmora")) element.setAttribute("data-velmora", cue);
    const block = nameThat(isBlockName, attribute);
    if (!block) continue;
    renamed.push([element.id, block]);
    element.id = block;
  }
  renameReferences(svg, renamed);
}

/** The browser's own words, without the namespaces before the names of elements. */
function plainly({ textContent }: Element): string {
  return (textContent ?? "").replaceAll(/\{[^}]*\}/g, "").trim();
}
