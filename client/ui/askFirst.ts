import { button, openDialogCard } from "./dialogCard.ts";
import { element } from "./element.ts";

/**
 * Asks before something is done, by a button for each answer; the last is what is expected. Unlike the browser's own
 * question it does not hold up the score. Whoever closes it has chosen nothing.
 */
export function askFirst(question: string, answers: Readonly<Record<string, () => void>>): void {
  const [heading = "", ...lines] = question.split("\n").filter((line) => line !== "");
  const labels = Object.keys(answers);
  const buttons = labels.map((label, index) => {
    const look = index === labels.length - 1 ? "button button--primary" : "button";
    const choose = () => {
      dialog.close();
      answers[label]?.();
    };
    return button(label, choose, { class: look });
  });
  const dialog = openDialogCard(
    "velmora-question",
    heading,
    ...lines.map((line) => element("p", { class: "dialog-message" }, line)),
    element("div", { class: "dialog-footer" }, ...buttons),
  );
}
