import { readFileSync } from "node:fs";
import { join } from "node:path";
import { appFolder } from "../server/appFolder.ts";

/** A page that needs no server, in the colours and type of the others. Texts in `body` must be escaped. */
export function selfContainedPage(title: string, body: string): string {
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>${escapeText(title)}</title>
<link rel="icon" href="data:image/svg+xml,${encodeURIComponent(read("public/favicon.svg"))}">
<style>${read("client/pages/score/styles/theme.css")}
  body { display: flex; flex-direction: column; box-sizing: border-box; min-height: 100vh; margin: 0; padding: 16px; background: var(--surface); color: var(--ink); font: var(--text-m)/1.45 var(--font); }
  h1 { margin: 0 0 8px; font-size: var(--text-l); }
  p { margin: 0 0 12px; }
  pre { padding: 12px; border: 1px solid var(--line); border-radius: var(--radius); background: var(--paper);
    font: var(--text-s)/1.5 var(--font-mono); white-space: pre-wrap; overflow-wrap: anywhere; }
  label { display: block; margin-bottom: 6px; }
  input { box-sizing: border-box; width: 100%; }
  input, button { min-height: 32px; padding: 0 12px; border: 1px solid var(--line); border-radius: var(--radius);
    background: var(--paper); color: inherit; font: inherit; }
  .buttons { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: auto; padding-top: 12px; }
  .default { border-color: var(--accent); background: var(--accent); color: var(--on-accent); }
  :focus-visible { outline: 2px solid var(--accent); outline-offset: 1px; }
</style>
${body}
`;
}

export function escapeText(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/** Reads what gives the page its looks. Without them, it still says what it has to say. */
function read(file: string): string {
  try {
    return readFileSync(join(appFolder, file), "utf8");
  } catch {
    return "";
  }
}
