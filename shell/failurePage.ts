import { appVersion } from "../server/appFolder.ts";
import { escapeText, selfContainedPage } from "./selfContainedPage.ts";

/** Stands in the console's window when there is no server to ask for the console. */
export function failurePage(error: unknown, phase: string, root: string): string {
  const told = error instanceof Error ? (error.stack ?? error.message) : String(error);
  const machine = `${process.platform} ${process.arch}, Node.js ${process.versions.node}`;
  return selfContainedPage(
    "Velmora Server",
    `<h1>Velmora could not start its server</h1>
<p>${escapeText(`Failed while ${phase}. The window has nothing to show because nothing is listening on ${root}.`)}</p>
<pre>${escapeText(told)}</pre>
<p>${escapeText(`Please send this text with your report. Version ${appVersion() ?? "?"}, ${machine}.`)}</p>`,
  );
}
