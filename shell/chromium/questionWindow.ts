import { escapeText, selfContainedPage } from "../selfContainedPage.ts";
import type { Question, ShellPlatform, ShellWindow } from "../shellPlatform.ts";

/** The browser has no dialogs for the shell, so a small window asks. */
export function askInWindow(
  openWindow: ShellPlatform["openWindow"],
  question: Question,
  parent: ShellWindow,
): Promise<number> {
  return new Promise((resolve) => {
    const opening = openWindow({
      page: { html: questionPage(question) },
      width: 500,
      height: 240,
      parent,
      onReply(answer) {
        resolve(typeof answer === "number" ? answer : question.cancelButton);
        void opening.then((window) => window.close());
      },
      onClosed: () => resolve(question.cancelButton),
    });
    opening.catch((error) => {
      console.error("[shell] could not ask:", error);
      resolve(question.cancelButton);
    });
  });
}

function questionPage({ title, message, detail, buttons, defaultButton, cancelButton }: Question): string {
  const button = (label: string, at: number) =>
    `<button onclick="promptReply(${at})"${at === defaultButton ? ' class="default" autofocus' : ""}>${escapeText(label)}</button>`;
  return selfContainedPage(
    title,
    `<h1>${escapeText(message)}</h1>
<p>${escapeText(detail).replaceAll("\n", "<br>")}</p>
<div class="buttons">${buttons.map(button).join("")}</div>
<script>onkeydown = ({ key }) => { if (key === "Escape") promptReply(${cancelButton}); };</script>`,
  );
}
