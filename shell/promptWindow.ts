import { escapeText, selfContainedPage } from "./selfContainedPage.ts";
import type { ShellPlatform, ShellWindow } from "./shellPlatform.ts";

/** Asks for a text in a small window before the page that wants it. Whoever closes it answers null. */
export function askForText(
  platform: ShellPlatform,
  parent: ShellWindow,
  message: string,
  text: string,
): Promise<string | null> {
  return new Promise((resolve) => {
    const opening = platform.openWindow({
      page: { html: promptPage(message, text) },
      width: 420,
      height: 170,
      parent,
      onReply(answer) {
        resolve(typeof answer === "string" ? answer : null);
        void opening.then((window) => window.close());
      },
      onClosed: () => resolve(null),
    });
    opening.catch((error) => {
      console.error("[shell] could not ask for a text:", error);
      resolve(null);
    });
  });
}

function promptPage(message: string, text: string): string {
  return selfContainedPage(
    "Velmora",
    `<label for="v">${escapeText(message)}</label>
<input id="v" value="${escapeText(text)}" autocomplete="off" spellcheck="false">
<div class="buttons"><button id="c">Cancel</button><button id="ok" class="default">OK</button></div>
<script>
  const field = document.getElementById("v");
  const accept = () => promptReply(field.value);
  const cancel = () => promptReply(null);
  document.getElementById("ok").onclick = accept;
  document.getElementById("c").onclick = cancel;
  document.onkeydown = ({ key, isComposing }) => {
    if (key === "Enter" && !isComposing) accept();
    if (key === "Escape") cancel();
  };
  field.focus();
  field.select();
</script>`,
  );
}
