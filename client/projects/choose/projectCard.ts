import { element } from "../../ui/element.ts";
import { isDemo, type ListedProject } from "./projectListing.ts";

/**
 * The beginning of a project's drawing, or what the drawing itself shows by a `<view id="cover">`. Empty staff lines
 * stand where it has none that a list could show.
 */
export function projectPicture({ name }: ListedProject): HTMLElement {
  const drawing = element("img", {
    // Before the address: only then does the browser wait until the picture comes into view.
    loading: "lazy",
    decoding: "async",
    draggable: "false",
    alt: "",
    src: `/api/project-picture/${encodeURIComponent(name)}#cover`,
  });
  drawing.addEventListener("error", () => drawing.remove());
  return element("span", { class: "project-picture" }, drawing);
}

/** A demo is known by its title, a performer's own project by the name that its folder has. */
export function wordsOf({ name, title, description, problem }: ListedProject): {
  heading: string;
  line: string;
} {
  if (problem) return { heading: name, line: problem };
  if (isDemo(name)) return { heading: title ?? name, line: description ?? "" };
  const more = [title === name ? undefined : title, description];
  return { heading: name, line: more.filter(Boolean).join(": ") };
}
