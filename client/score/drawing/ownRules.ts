import { splitTopLevelArgs } from "../macros/propagateTemplate.ts";

/**
 * Many drawings share one document, and drawing programs call the classes of each ".st0" or ".cls-1". So the
 * rules of a drawing are narrowed to what lies in it, and not in another drawing that it holds.
 */
const OWNER = "data-drawing";

let count = 0;

const reader = document.createElement("style");
document.implementation.createHTMLDocument().head.append(reader);

/** Marks a drawing that has just been read, and keeps the rules of its style sheets to it. */
export function keepRulesToDrawing(drawing: SVGSVGElement): void {
  drawing.setAttribute(OWNER, String(++count));
  for (const style of drawing.querySelectorAll("style")) {
    style.textContent = narrowRules(style.textContent ?? "", drawing);
  }
}

/** Rewrites a style sheet so that it says nothing of other drawings. */
export function narrowRules(sheet: string, drawing: Element): string {
  const own = `[${OWNER}="${drawing.getAttribute(OWNER)}"]`;
  const other = `${own} [${OWNER}]:not(${own})`;
  // None of this adds to the weight that the author gave a rule.
  const within = `:where(${own}, ${own} *):not(:where(${other}, ${other} *))`;
  return Array.from(readRules(sheet), narrowRule).join("\n");

  function narrowRule(rule: CSSRule): string {
    const { cssText } = rule;
    if (rule instanceof CSSStyleRule) {
      const selectors = splitTopLevelArgs(rule.selectorText.replaceAll(/:root\b/g, own));
      const body = cssText.slice(rule.selectorText.length);
      return selectors.map((selector) => narrow(selector, within)).join() + body;
    }
    if (!(rule instanceof CSSGroupingRule)) return cssText;
    return `${cssText.slice(0, cssText.indexOf("{"))}{${Array.from(rule.cssRules, narrowRule).join("\n")}}`;
  }
}

/** Has a part that is shown outside its drawing go on following that drawing's rules. */
export function keepFollowingRules(part: Element, drawing: Element): void {
  const owner = drawing.closest(`[${OWNER}]`)?.getAttribute(OWNER);
  if (owner) part.setAttribute(OWNER, owner);
}

function narrow(selector: string, within: string): string {
  // Behind a pseudo-element it would make the whole rule void.
  const end = selector.indexOf("::");
  return end < 0 ? selector + within : selector.slice(0, end) + within + selector.slice(end);
}

/** Reads a style sheet while no element follows it. */
function readRules(sheet: string): CSSRuleList {
  reader.textContent = sheet;
  return reader.sheet!.cssRules;
}
