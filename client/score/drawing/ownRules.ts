/**
 * Many drawings share one document, and drawing programs call the classes of each ".st0" or ".cls-1". So the
 * rules of a drawing are narrowed to what lies in it, and not in another drawing that it holds.
 */
const OWNER = "data-drawing";

let count = 0;

const reader = document.createElement("style");
document.implementation.createHTMLDocument().head.append(reader);

/** Marks a drawing that has just been read, so that rules can be kept to it. */
export function markDrawing(drawing: SVGSVGElement): void {
  drawing.setAttribute(OWNER, String(++count));
}

/** The sheets that a style sheet imports, whose rules are to be narrowed as well. */
export function importsIn(sheet: string): { readonly href: string; readonly media: string }[] {
  if (!/@import/i.test(sheet)) return [];
  return Array.from(readRules(sheet)).flatMap((rule) =>
    rule instanceof CSSImportRule ? { href: rule.href, media: rule.media.mediaText } : [],
  );
}

/** Rewrites a style sheet so that it says nothing of other drawings. What it imports is left out. */
export function narrowRules(sheet: string, drawing: Element): string {
  const own = `[${OWNER}="${drawing.getAttribute(OWNER)}"]`;
  const other = `${own} [${OWNER}]:not(${own})`;
  // None of this adds to the weight that the author gave a rule.
  const within = `:where(${own}, ${own} *):not(:where(${other}, ${other} *))`;
  return Array.from(readRules(sheet), narrowRule).join("\n");

  function narrowRule(rule: CSSRule): string {
    const { cssText } = rule;
    if (rule instanceof CSSImportRule) return "";
    if (rule instanceof CSSStyleRule) {
      const selectors = splitSelectors(rule.selectorText.replaceAll(/:root\b/g, own));
      // Rules within a rule may speak of what lies around it. Older browsers know none.
      const inner = Array.from(rule.cssRules ?? [], narrowRule).join("\n");
      const body = inner ? `{${rule.style.cssText}\n${inner}}` : cssText.slice(rule.selectorText.length);
      return selectors.map((selector) => narrow(selector, within)).join() + body;
    }
    if (!(rule instanceof CSSGroupingRule)) return cssText;
    return `${textBefore("{", cssText)}{${Array.from(rule.cssRules, narrowRule).join("\n")}}`;
  }
}

/** Has a part that is shown outside its drawing go on following that drawing's rules. */
export function keepFollowingRules(part: Element, drawing: Element): void {
  const owner = drawing.closest(`[${OWNER}]`)?.getAttribute(OWNER);
  if (owner) part.setAttribute(OWNER, owner);
}

function narrow(selector: string, within: string): string {
  // Behind a pseudo-element it would make the whole rule void.
  const element = textBefore("::", selector);
  return element + within + selector.slice(element.length);
}

/** Brackets and commas within strings are none. */
function splitSelectors(list: string): string[] {
  const selectors = [""];
  let depth = 0;
  for (const [piece] of list.matchAll(/"(?:\\.|[^"\\])*"|\\.|./gs)) {
    if (piece === "(" || piece === "[") depth++;
    if (piece === ")" || piece === "]") depth--;
    if (piece === "," && depth === 0) selectors.push("");
    else selectors[selectors.length - 1] += piece;
  }
  return selectors;
}

/** All before the first such sign that stands in no string. */
function textBefore(sign: "::" | "{", text: string): string {
  return new RegExp(`^(?:"(?:\\\\.|[^"\\\\])*"|\\\\.|(?!\\${sign})[^"\\\\])*`, "s").exec(text)![0];
}

/** Reads a style sheet while no element follows it. */
function readRules(sheet: string): CSSRuleList {
  reader.textContent = sheet;
  return reader.sheet!.cssRules;
}
