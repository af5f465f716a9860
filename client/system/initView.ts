import { type View, viewOf } from "../state/view.ts";

/** What each window without a score does not show. */
const HIDDEN: Readonly<Record<View, readonly string[]>> = {
  score: [],
  live: ["splash", "top-bar", "controls", "scoreContainer", "project-modal"],
  signals: ["splash", "top-bar", "controls", "scoreContainer", "project-modal"],
  controlxy: ["splash", "top-bar", "controls", "project-modal"],
  transport: ["splash", "scoreContainer", "project-modal"],
};

/** Marks the page with its view and hides what that view has no use for, before it is painted. */
export function initView(): View {
  const view = viewOf(location.search);
  document.body.dataset.velmoraView = view;
  for (const id of HIDDEN[view]) {
    const element = document.getElementById(id);
    if (element) element.style.display = "none";
  }
  if (view !== "score") {
    // The panels are light; the inversion makes them dark.
    document.documentElement.style.filter = "invert(1) hue-rotate(180deg)";
    document.documentElement.classList.add("inverted");
    console.log(`[velmoraView] Active view: ${view}`);
  }
  return view;
}
