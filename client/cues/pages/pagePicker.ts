import { publish } from "../../core/pageGlobals.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { onPageView, pageView } from "../../state/pageView.ts";
import { project } from "../../state/project.ts";
import { returnToScrollingScore } from "../../transport/pages/returnToScore.ts";

/** The value of the entry that leads back to the score. */
const SCROLL = "scroll";

/** Pedals that turn pages come as keyboards with these two keys. */
const PEDAL = ["PageDown", "PageUp"];

const picker = () => document.getElementById("page-select") as HTMLSelectElement | null;

/** Shows in the top bar what is on screen, among all that can be there. */
export function updatePagePickerUI(): void {
  const select = picker();
  if (!select) return;
  const { projectPages, scrollModeAvailable } = project;
  const entries = scrollModeAvailable ? [SCROLL, ...projectPages] : [...projectPages];
  select.classList.toggle("hidden", projectPages.length === 0);
  // An open list would close under the performer's finger.
  if (entries.join("\n") !== [...select.options].map(({ value }) => value).join("\n")) {
    select.replaceChildren(
      ...entries.map((value) => new Option(value === SCROLL ? "scrolling score" : value, value)),
    );
  }
  const { mode, current } = pageView.pageState;
  if (mode === "page" && current && projectPages.includes(current)) select.value = current;
  else if (scrollModeAvailable) select.value = SCROLL;
}

/** Takes the room where the performer points. Once, at the start of the page. */
export function initPagePicker(): void {
  const select = picker();
  select?.addEventListener("keydown", (event) => {
    if (PEDAL.includes(event.key)) leaveTo(event, select);
  });
  select?.addEventListener("change", () => {
    const { value } = select;
    // The next key is the page's again.
    select.blur();
    if (value === SCROLL) returnToScrollingScore();
    else if (value && value !== pageView.pageState.current) {
      fireCue({ type: "cuePage", pattern: { type: "Literal", value }, onCompletion: null }, { force: true });
    }
  });
}

/** In the list, a pedal would take the room to whatever page stands at its end. */
function leaveTo(event: KeyboardEvent, select: HTMLSelectElement): void {
  event.preventDefault();
  select.blur();
  const { key, shiftKey } = event;
  document.body.dispatchEvent(
    new KeyboardEvent("keydown", { key, shiftKey, bubbles: true, cancelable: true }),
  );
}

onPageView(updatePagePickerUI);
publish({ updatePagePickerUI });
