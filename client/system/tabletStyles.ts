import { element } from "../ui/element.ts";

/** Phones and tablets get larger targets. */
export function addTabletStyles(): void {
  if (/iPad|iPhone|Android|Mobile|Tablet/i.test(navigator.userAgent))
    document.head.append(element("link", { rel: "stylesheet", href: "styles/tablet.css" }));
}
