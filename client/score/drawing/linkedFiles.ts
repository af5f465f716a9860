import { addressToShow, fetchToShow } from "../../files/keptFiles.ts";
import { reachFile } from "../../files/projectFiles.ts";
import { drawingScope } from "../../state/project.ts";
import { noteProblem } from "../problems.ts";
import { importsIn, narrowRules } from "./ownRules.ts";

/** The pictures and fonts beside a drawing are looked for from its own file, not from the page that shows it. */
export function resolveLinks(drawing: SVGSVGElement, address: string): void {
  const base = new URL(address, document.baseURI);
  for (const link of linksIn(drawing)) {
    if (isRelative(link.value)) void resolve(link, resolveFrom(base, link.value));
    else tellMissing(link);
  }
  for (const element of drawing.querySelectorAll('[style*="url("]')) {
    element.setAttribute("style", resolveInRules(element.getAttribute("style") ?? "", base));
  }
  for (const style of drawing.querySelectorAll("style")) {
    style.textContent = resolveInRules(style.textContent ?? "", base);
    for (const address of linksInRules(style.textContent)) void reachInRules(style, address);
  }
}

/** Has a style sheet find its files, most of all fonts. Others may have narrowed its rules meanwhile. */
async function reachInRules(style: Element, address: string): Promise<void> {
  const found = await addressToShow(address);
  if (found !== address) style.textContent = (style.textContent ?? "").replaceAll(address, found);
}

/** Keeps the style sheets in these parts of a drawing to it, with what they import. */
export function keepRulesToDrawing(parts: SVGSVGElement, drawing: Element = parts): void {
  for (const style of parts.querySelectorAll("style")) {
    const sheet = style.textContent ?? "";
    style.textContent = narrowRules(sheet, drawing);
    for (const { href, media } of importsIn(sheet).reverse()) void bringImport(style, href, media, drawing);
  }
}

async function bringImport(style: Element, href: string, media: string, drawing: Element): Promise<void> {
  const sheet = new URL(href, document.baseURI);
  const response = await fetchToShow(await reachFile(sheet.href)).catch(() => null);
  if (!response?.ok) return console.warn(`[score] The style sheet ${href} cannot be read`);
  const rules = narrowRules(resolveInRules(await response.text(), sheet), drawing);
  style.prepend(media ? `@media ${media} {${rules}}` : rules);
}

/** Brings the style sheets that the drawing's file names in its head, before its root. */
export async function bringLinkedRules(drawing: SVGSVGElement, address: string): Promise<void> {
  const heads = [...drawing.ownerDocument.childNodes].filter((node) => node.nodeName === "xml-stylesheet");
  const links = heads.flatMap(({ nodeValue }) => /\bhref=(["'])(.*?)\1/.exec(nodeValue ?? "")?.[2] ?? []);
  // Of equal rules the later one counts: first those of the files, in their order, then the drawing's own.
  const places = links.map(() => document.createElementNS("http://www.w3.org/2000/svg", "style"));
  drawing.prepend(...places);
  await Promise.all(
    links.filter(isRelative).map(async (link, index) => {
      const sheet = new URL(link, new URL(address, document.baseURI));
      const response = await fetchToShow(await reachFile(sheet.href)).catch(() => null);
      if (!response?.ok) return console.warn(`[score] The drawing's style sheet ${link} cannot be read`);
      places[index]!.textContent = narrowRules(resolveInRules(await response.text(), sheet), drawing);
    }),
  );
}

/**
 * Drawing programs also link pictures from elsewhere on their own machine, where no browser may look. `settled` is when
 * the link has the address at which it stays.
 */
function tellMissing(linked: Attr, link = linked.value, settled?: Promise<unknown>): void {
  const picture = linked.ownerElement;
  if (!(picture instanceof SVGImageElement) || link.startsWith("data:")) return;
  const name = plainly(link.split(/[/\\]/).at(-1) ?? "");
  const problem = `the picture “${name}” cannot be shown. Put it into the project's folder and link it there, or embed it.`;
  const drawing = drawingScope();
  picture.addEventListener("error", async () => {
    const tried = linked.value;
    await settled;
    if (linked.value === tried) noteProblem(link, problem, drawing);
  });
}

function plainly(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

async function resolve(link: Attr, address: string): Promise<void> {
  link.value = address;
  const reached = addressToShow(address).then((found) => {
    if (found !== address) link.value = found;
  });
  // It may fail before its file in a folder is found.
  tellMissing(link, address, reached);
  await reached;
}

/** The files beside a drawing without which it is not whole. */
export function filesBeside(drawing: SVGSVGElement, address: string): string[] {
  const base = new URL(address, document.baseURI);
  const rules = Array.from(drawing.querySelectorAll("style"), ({ textContent }) => textContent ?? "");
  const links = [...linksIn(drawing).map(({ value }) => value), ...rules.flatMap(linksInRules)];
  return links.filter(isRelative).map((link) => resolveFrom(base, link).replace(/#.*/, ""));
}

function linksIn(drawing: SVGSVGElement): Attr[] {
  return [...drawing.querySelectorAll("[*|href], [src]")].flatMap((element) =>
    [...element.attributes].filter(({ localName }) => localName === "href" || localName === "src"),
  );
}

const LINKS_IN_RULES = /url\(\s*(["']?)(.*?)\1\s*\)/g;

function linksInRules(rules: string): string[] {
  const links = Array.from(rules.matchAll(LINKS_IN_RULES), ([, , link]) => link!);
  return links.filter((link) => !/^(?:#|data:)/.test(link));
}

function resolveInRules(rules: string, base: URL): string {
  return rules.replaceAll(LINKS_IN_RULES, (whole, quote, link) =>
    isRelative(link) ? `url(${quote}${resolveFrom(base, link)}${quote})` : whole,
  );
}

/** Neither the name of an element nor an address of its own. */
function isRelative(link: string): boolean {
  return /\S/.test(link) && !/^\s*(?:#|[a-z][a-z\d+.-]*:)/i.test(link);
}

function resolveFrom(base: URL, link: string): string {
  try {
    return new URL(link, base).href;
  } catch {
    return link;
  }
}
