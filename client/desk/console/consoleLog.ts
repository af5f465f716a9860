import { element } from "../../ui/element.ts";

export type LogKind = "info" | "ok" | "err";

const MOST_LINES = 50;

/** What the live console answers, the newest line last. */
export const output = element("div", { class: "livecode-output", role: "log" });

let typed: Element | null = null;

export function logOutput(text: string, kind: LogKind = "info"): void {
  addLine(element("div", { class: "livecode-line", "data-kind": kind }, text));
  // In a low window the log lies further down.
  if (kind === "err") output.scrollIntoView({ block: "nearest" });
}

/** What is still being typed has one line, which changes with it. */
export function logTyping(text: string): void {
  if (typed && typed === output.lastElementChild) typed.textContent = text;
  else {
    logOutput(text);
    typed = output.lastElementChild;
  }
}

export function endTyping(): void {
  typed = null;
}

export function addLine(line: HTMLElement): void {
  output.append(line);
  while (output.childElementCount > MOST_LINES) output.firstElementChild?.remove();
  output.scrollTop = output.scrollHeight;
}

export function clearOutput(): void {
  output.replaceChildren();
}
