/**
 * What people send to be written into a drawing. One unbalanced tag would make the whole score unreadable, and
 * a script in it would run on every device that shows it.
 */
import { type SaxesAttributeNS, SaxesParser } from "saxes";
import { type Drawing, escapeValue } from "../../../common/drawing/drawing.ts";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { runsScript } from "../../../common/drawing/runsScript.ts";
import { isAttributeName } from "../../../common/drawing/spliceScore.ts";

/** Browsers open no drawing that is nested 5,000 deep. */
const DEEPEST = 1000;

/** Throws unless the markup can stand in the drawing, directly below its root. */
export function checkMarkup(markup: string, { root }: Drawing): void {
  const prefixes = Object.entries(root.attributes).flatMap(([name, value]) =>
    name.startsWith("xmlns:") ? [[name.slice(6), value]] : [],
  );
  const parser = new SaxesParser({
    xmlns: true,
    position: false,
    additionalNamespaces: Object.fromEntries(prefixes),
  });
  parser.on("error", ({ message }) => {
    throw new RefusedEdit(`The markup is not well formed: ${message}`);
  });
  let depth = 0;
  parser.on("closetag", () => {
    depth--;
  });
  parser.on("opentag", ({ local, attributes }) => {
    if (++depth > DEEPEST) throw new RefusedEdit("The markup is nested too deep.");
    if (local.toLowerCase() === "script") throw new RefusedEdit("A score may hold no scripts.");
    for (const attribute of Object.values(attributes)) checkAttribute(attribute);
  });
  // What closes the element around it leaves a second root behind, which is an error.
  parser.write(`<svg>${markup}</svg>`).close();
}

/** Throws unless the attributes can be set on an element of the drawing. */
export function checkAttributes(attrs: Readonly<Record<string, unknown>>, drawing: Drawing): void {
  for (const [name, value] of Object.entries(attrs)) {
    if (/^xmlns(:|$)/.test(name)) throw new RefusedEdit(`"${name}" belongs to the whole drawing.`);
    if (!isAttributeName(name) || value === null || value === "") continue;
    checkCharacters(String(value));
    checkMarkup(`<g ${name}="${escapeValue(String(value))}"/>`, drawing);
  }
}

/** Throws when a text holds characters that no drawing can hold, however they are written. */
export function checkCharacters(text: string): void {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
  if (/[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff\p{Cs}]/u.test(text)) {
    throw new RefusedEdit("The text holds characters that a drawing cannot hold.");
  }
}

function checkAttribute({ name, prefix, local, value }: SaxesAttributeNS): void {
  if (prefix !== "xmlns" && runsScript(local, value))
    throw new RefusedEdit(`A score may hold no scripts: "${name}".`);
}
