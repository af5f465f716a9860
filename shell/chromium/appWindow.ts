import { pageBridge } from "../pageBridge.ts";
import type { ShellWindow, WindowOptions } from "../shellPlatform.ts";
import type { DevTools } from "./devTools.ts";

/** Never leaves the browser: requests to it are the questions of `pageBridge`. */
const SHELL_ADDRESS = "https://shell.invalid/";

export interface PageQuestion {
  readonly type: "prompt" | "open" | "reply";
  readonly message: string;
  readonly text: string;
  readonly address: string;
  readonly answer: unknown;
}

/** A window of the browser without tabs and address bar, and the page in it. */
export class AppWindow implements ShellWindow {
  readonly #browser: DevTools;
  readonly #page: DevTools;
  readonly #targetId: string;
  #options: Partial<WindowOptions> = {};
  /** The page is about to be replaced, which asks it to leave just as closing does. */
  #isLeaving = false;

  constructor(browser: DevTools, page: DevTools, targetId: string) {
    this.#browser = browser;
    this.#page = page;
    this.#targetId = targetId;
  }

  /** Must be done before the page runs. */
  async prepare(answer: (question: PageQuestion, from: AppWindow) => unknown): Promise<void> {
    this.#page.on("Fetch.requestPaused", async ({ requestId, request }) => {
      const reply = await answer(JSON.parse(request.postData ?? "{}"), this);
      // The page may be gone by now.
      await this.#page
        .send("Fetch.fulfillRequest", {
          requestId,
          responseCode: 200,
          responseHeaders: [{ name: "Access-Control-Allow-Origin", value: "*" }],
          body: Buffer.from(JSON.stringify(reply ?? null)).toString("base64"),
        })
        .catch(() => {});
    });
    await Promise.all([
      this.#page.send("Page.enable"),
      this.#page.send("Fetch.enable", { patterns: [{ urlPattern: `${SHELL_ADDRESS}*` }] }),
      this.#page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `(${pageBridge})(${JSON.stringify(SHELL_ADDRESS)})`,
      }),
    ]);
  }

  async open(options: WindowOptions): Promise<void> {
    this.#options = options;
    if (options.onCloseRequest) await this.#holdClosing();
    this.#holdParent(true);
    await this.#place(options);
    await this.#page.send("Page.navigate", { url: addressOf(options.page) });
  }

  focus(): void {
    void this.#bringToFront().catch(() => {});
  }

  close(): void {
    this.#options = { ...this.#options, onCloseRequest: undefined };
    void this.#browser.send("Target.closeTarget", { targetId: this.#targetId }).catch(() => {});
  }

  replied(answer: unknown): void {
    this.#options.onReply?.(answer);
  }

  closed(): void {
    this.#holdParent(false);
    this.#options.onClosed?.();
  }

  get parent(): ShellWindow | undefined {
    return this.#options.parent;
  }

  /** Closing asks the page whether it may go, as do links and reloads, which announce themselves before. */
  async #holdClosing(): Promise<void> {
    const leave = () => {
      this.#isLeaving = true;
    };
    this.#page.on("Page.frameRequestedNavigation", leave);
    this.#page.on("Page.frameStartedNavigating", leave);
    this.#page.on("Page.frameNavigated", () => {
      this.#isLeaving = false;
      // The browser asks only pages that somebody has touched.
      void this.#page.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
    });
    this.#page.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      const { onCloseRequest } = this.#isLeaving ? {} : this.#options;
      this.#isLeaving = false;
      void this.#page.send("Page.handleJavaScriptDialog", { accept: !onCloseRequest }).catch(() => {});
      onCloseRequest?.();
    });
    await this.#page.send("Page.addScriptToEvaluateOnNewDocument", {
      source: 'addEventListener("beforeunload", (event) => event.preventDefault())',
    });
  }

  async #place({ width, height, parent }: WindowOptions): Promise<void> {
    const { windowId } = await this.#frame();
    const behind = parent instanceof AppWindow ? (await parent.#frame()).bounds : undefined;
    const { left = 0, top = 0, width: across = 0, height: down = 0 } = behind ?? {};
    const place = behind && {
      left: Math.round(left + (across - width) / 2),
      top: Math.round(top + (down - height) / 3),
    };
    await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { width, height, ...place } });
  }

  /** The window behind this one takes no clicks and keys as long as this one stands before it. */
  #holdParent(ignore: boolean): void {
    if (!(this.parent instanceof AppWindow)) return;
    void this.parent.#page.send("Input.setIgnoreInputEvents", { ignore }).catch(() => {});
  }

  async #bringToFront(): Promise<void> {
    const { windowId, bounds } = await this.#frame();
    if (bounds.windowState === "minimized") {
      await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
    }
    await this.#page.send("Page.bringToFront");
  }

  #frame() {
    return this.#browser.send("Browser.getWindowForTarget", { targetId: this.#targetId });
  }
}

function addressOf(page: WindowOptions["page"]): string {
  if ("address" in page) return page.address;
  return `data:text/html;charset=utf-8,${encodeURIComponent(page.html)}`;
}
