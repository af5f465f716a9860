import { openDialogLayer } from "./dialogLayer.ts";
import { element } from "./element.ts";

/** A small dialog that is there for one answer; null when it is closed without one. */
export function askInDialog<Answer>(
  id: string,
  question: string,
  build: (answer: (given: Answer | null) => void) => readonly HTMLElement[],
): Promise<Answer | null> {
  return new Promise((resolve) => {
    const answer = (given: Answer | null) => {
      resolve(given);
      close();
    };
    const title = element("h2", { class: "vlm-dialog-title", id: `${id}-title` }, question);
    const card = element(
      "div",
      { class: "vlm-modal vlm-modal--narrow dialog-card" },
      title,
      ...build(answer),
    );
    const close = openDialogLayer({ id, titleId: title.id, onClose: () => resolve(null) }, card);
  });
}
