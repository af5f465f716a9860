import { addDragCompanion, drawnTransformOf } from "../score/dragging.ts";
import { noteProblem } from "../score/problems.ts";
import { drawingScope } from "../state/project.ts";

/** Pictures in the place of an element of the drawing, one of them in sight. */
export interface ImageFrame {
  /** Stands right after the element. */
  readonly node: SVGGElement;
  pictures: readonly SVGImageElement[];
}

/** How a picture of other proportions fills the element; by default it is seen whole. */
const FITS: Readonly<Record<string, string>> = {
  cover: "xMidYMid slice",
  fill: "none",
  stretch: "none",
};

export function makeFrame(element: Element): ImageFrame {
  const node = create("g");
  node.classList.add("velmora-image");
  // A press on the picture is one on its element.
  node.style.pointerEvents = "none";
  element.after(node);
  return { node, pictures: [] };
}

/** All pictures load at once, so that none is missing when its turn comes. */
export function hangPictures(frame: ImageFrame, addresses: readonly string[], fit: string): void {
  const drawing = drawingScope();
  frame.pictures = addresses.map((address) => {
    const picture = create("image");
    picture.setAttribute("href", address);
    picture.setAttribute("preserveAspectRatio", FITS[fit] ?? "xMidYMid meet");
    picture.addEventListener("error", () => {
      console.warn(`[image] There is no picture at ${address}`);
      const [, name = address] = decodeURIComponent(address).split("/images/");
      noteProblem(name, `“${name}” is not in the folder images of the project, or is no picture.`, drawing);
      picture.style.display = "none";
    });
    picture.addEventListener("load", () => picture.style.removeProperty("display"));
    return picture;
  });
  frame.node.replaceChildren(...frame.pictures);
}

/** Pictures that were missing may lie in their folder by now. */
export function lookForMissing(): void {
  for (const picture of document.querySelectorAll<SVGImageElement>(".velmora-image > image")) {
    if (picture.style.display !== "none") continue;
    const address = picture.getAttribute("href") ?? "";
    picture.removeAttribute("href");
    picture.setAttribute("href", address);
  }
}

// Whoever has put them there comes back to the page.
addEventListener("focus", lookForMissing);

/** `box` is the element's own, in its own coordinates. */
export function placeFrame(frame: ImageFrame, element: Element, box: DOMRect): void {
  for (const picture of frame.pictures) {
    for (const side of ["x", "y", "width", "height"] as const) picture.setAttribute(side, String(box[side]));
  }
  frame.node.setAttribute("transform", drawnTransformOf(element));
  addDragCompanion(element, frame.node);
}

export function showPicture({ pictures }: ImageFrame, index: number): void {
  for (const [place, picture] of pictures.entries()) picture.classList.toggle("in-sight", place === index);
}

function create<Name extends "g" | "image">(name: Name): SVGElementTagNameMap[Name] {
  return document.createElementNS("http://www.w3.org/2000/svg", name);
}
