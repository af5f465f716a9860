/*
 * Replaces links into other files by links to copies inside the drawing. All such links are taken
 * off first, then each file is fetched and parsed, and the wanted shape is appended together with
 * what it needs. Only then does the "use" get a link again, to the id of the copy.
 */
import { fetchToShow } from "../../files/keptFiles.ts";
import { reachFile } from "../../files/projectFiles.ts";
import { textOf } from "../../files/textOf.ts";
import { parseScore } from "../parseScore.ts";
import { keepReferencesApart } from "./ownIds.ts";
import { makePortable } from "./portablePart.ts";

/**
 * Brings the shapes that a drawing shows out of other files, by a "use" of "signs.svg#clef". Left to the browser, what
 * stands in such a file could run scripts here.
 */
export async function bringLinkedShapes(drawing: SVGSVGElement, address: string): Promise<void> {
  const shapes = new Map<string, Promise<string>>();
  const linked = [...drawing.querySelectorAll("use")].flatMap((use) => {
    const links = [...use.attributes].filter(({ localName, value }) => localName === "href" && !isOwn(value));
    // Must happen before the first wait, or the browser could load the file itself.
    for (const link of links) use.removeAttributeNode(link);
    return links.map(({ value }) => ({ use, link: value }));
  });
  await Promise.all(
    linked.map(async ({ use, link }) => {
      // The promise is stored before anything is awaited, so ten uses of one link share one fetch
      // and one copy.
      const shape = shapes.get(link) ?? bringShape(drawing, link, address);
      shapes.set(link, shape);
      // A failure leaves this "use" without a link and does not stop the others.
      await shape.then(
        (id) => use.setAttribute("href", `#${id}`),
        (error) => console.warn(`[score] The shape ${link} cannot be shown:`, error),
      );
    }),
  );
}

function isOwn(link: string): boolean {
  return link.trim().startsWith("#");
}

/** Answers the id that the shape has in the drawing. */
async function bringShape(drawing: SVGSVGElement, link: string, from: string): Promise<string> {
  const address = new URL(link, new URL(from, document.baseURI));
  const id = decodeURIComponent(address.hash.slice(1));
  address.hash = "";
  const response = await fetchToShow(await reachFile(address.href));
  if (!response.ok) throw new Error(`the server answered ${response.status}`);
  const file = parseScore(await textOf(response));
  // A link without a fragment means the whole file.
  const shape = id === "" ? file : file.querySelector<SVGElement>(`#${CSS.escape(id)}`);
  if (!shape) throw new Error(`the file has no "${id}"`);
  const { template, needs } = makePortable(shape);
  for (const cued of [template, ...template.querySelectorAll("[data-velmora]")])
    cued.removeAttribute("data-velmora");
  template.id = `${id}${needs.id}`;
  needs.append(template);
  const shapes = document.importNode(needs, true);
  keepReferencesApart(shapes);
  drawing.append(shapes);
  return template.id;
}
