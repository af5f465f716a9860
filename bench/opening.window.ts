import type { Browser } from "playwright-core";

export interface PlainWindow {
  /** Runs before any script of the pages that open here. */
  prepare(script: () => void): Promise<unknown>;
  goTo(url: string): Promise<unknown>;
  /** Null until there is one. */
  read<Value>(expression: string): Promise<Value | null>;
  close(): Promise<unknown>;
}

/**
 * A window as performers have it, where nobody follows what its page does. Whoever opens one by Playwright follows all of
 * it, and the browser then parses the whole program once more, to say which line has asked for a file.
 */
export async function openPlainWindow(browser: Browser): Promise<PlainWindow> {
  const hub = await browser.newBrowserCDPSession();
  const { browserContextId } = await hub.send("Target.createBrowserContext");
  const size = { width: 1280, height: 720 };
  const { targetId } = await hub.send("Target.createTarget", {
    url: "about:blank",
    browserContextId,
    ...size,
  });
  const { sessionId } = await hub.send("Target.attachToTarget", { targetId });
  const answers = new Map<number, (result: Record<string, unknown>) => void>();
  hub.on("Target.receivedMessageFromTarget", ({ message }) => {
    const { id, result } = JSON.parse(message) as { id: number; result: Record<string, unknown> };
    answers.get(id)?.(result);
  });
  let asked = 0;
  const ask = (method: string, params: object = {}): Promise<Record<string, unknown>> =>
    new Promise((resolve, reject) => {
      const id = ++asked;
      answers.set(id, resolve);
      hub
        .send("Target.sendMessageToTarget", { sessionId, message: JSON.stringify({ id, method, params }) })
        .catch(reject);
    });
  await ask("Page.enable");
  return {
    prepare: (script) => ask("Page.addScriptToEvaluateOnNewDocument", { source: `(${script})()` }),
    goTo: (url) => ask("Page.navigate", { url }),
    async read<Value>(expression: string) {
      const { result } = await ask("Runtime.evaluate", { expression, returnByValue: true });
      return (result as { value?: Value }).value ?? null;
    },
    close: () => hub.send("Target.disposeBrowserContext", { browserContextId }),
  };
}
