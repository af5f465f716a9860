import { element } from "../../ui/element.ts";
import { lookUp } from "./askRoute.ts";
import { drawQrCode } from "./qrCode.ts";

export interface ServerInfo {
  readonly version: string;
  /** The addresses at which performers reach the server. */
  readonly urls: readonly string[];
  /** What the system calls the network of each. */
  readonly networks?: readonly string[];
  /** Of pages and the room. */
  readonly port: number;
  /** The host console's address, told on the server's machine alone. Its own origin keeps the scripts of scores away. */
  readonly console?: string;
  /** Where scores and help are, told to the host's console. */
  readonly scores?: string;
}

/** The addresses of the server, each with a code that a tablet's camera reads. */
export function showAddresses(): Promise<void> {
  return lookUp<ServerInfo>("/api/server-info", ({ version, urls = [], networks = [], scores }) => {
    if (scores) leadTo(scores);
    if (version) document.getElementById("version")!.textContent = `Version ${version}`;
    const none = element(
      "p",
      { class: "hint" },
      "no external network detected — clients can use this machine only",
    );
    document
      .getElementById("urls")!
      .replaceChildren(...(urls.length ? urls.map((url, at) => addressRow(url, networks[at])) : [none]));
  });
}

function leadTo(scores: string): void {
  for (const link of document.querySelectorAll<HTMLAnchorElement>('a[href^="/"]'))
    link.href = new URL(link.pathname, scores).href;
}

function addressRow(url: string, network = ""): HTMLElement {
  const link = element("a", { href: url, target: "_blank", rel: "noopener" }, url);
  const row = element("div", { class: "address" }, link, element("span", { class: "hint" }, network));
  try {
    const small = element(
      "button",
      {
        type: "button",
        class: "code",
        title: "Click to enlarge",
        "aria-label": `Enlarge the QR code of ${url}`,
      },
      drawQrCode(url, { cell: 2, margin: 2 }),
    );
    small.addEventListener("click", () => showBigCode(url));
    row.prepend(small);
  } catch (error) {
    console.warn(`[console] no QR code can hold ${url}:`, error);
  }
  return row;
}

/** Over the whole window, to be scanned from across the hall. */
function showBigCode(url: string): void {
  const view = element(
    "div",
    { class: "big-code", role: "dialog", "aria-label": `QR code of ${url}` },
    drawQrCode(url, { cell: 12, margin: 4 }),
    element("div", { class: "big-code-address" }, url),
    element("div", { class: "big-code-hint" }, "click anywhere or press Esc to close"),
  );
  const closing = new AbortController();
  const close = () => {
    view.remove();
    closing.abort();
  };
  view.addEventListener("click", close);
  document.addEventListener("keydown", ({ key }) => key === "Escape" && close(), { signal: closing.signal });
  document.body.append(view);
}
