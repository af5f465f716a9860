import { createServer, type Server } from "node:http";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { portForTests } from "../server/portForTests.ts";
import { startShell } from "./desktopShell.ts";
import type { ShellPlatform, Tray, WindowOptions } from "./shellPlatform.ts";
import { waitForServer } from "./waitForServer.ts";

let http: Server;
let port: number;
let closeServer: ReturnType<typeof vi.fn<() => Promise<void>>>;

beforeEach(async () => {
  http = createServer((_request, reply) => reply.writeHead(500).end());
  port = await portForTests();
  await listen();
  closeServer = vi.fn(async () => {});
});
afterEach(() => {
  http.closeAllConnections();
  http.close();
  globalThis.__velmoraShellRestart = undefined;
});

async function listen(): Promise<void> {
  await new Promise<void>((resolve) => http.listen(port, "localhost", resolve));
}

/** Loads a server in place of the one that runs already. */
async function notRunning(): Promise<() => Promise<{ close(): Promise<void> }>> {
  await new Promise((resolve) => http.close(resolve));
  return async () => {
    await listen();
    return { close: closeServer };
  };
}

const soon = (test: () => void) => vi.waitFor(test, 5000);

function desk({ answer = 0, tray = true } = {}) {
  const seen = {
    windows: [] as (WindowOptions & { isOpen: boolean; focused: number })[],
    inBrowser: [] as string[],
    asked: 0,
    question: "",
    tray: undefined as Tray | undefined,
    activate: () => {},
    mayOpen: (_address: string): boolean => false,
  };
  const platform = {
    async openWindow(options) {
      const window = { ...options, isOpen: true, focused: 0 };
      seen.windows.push(window);
      return {
        focus: () => window.focused++,
        close() {
          window.isOpen = false;
          options.onClosed?.();
        },
      };
    },
    async ask({ detail }) {
      seen.question = detail;
      seen.asked++;
      return answer;
    },
    openInBrowser: (address) => void seen.inBrowser.push(address),
    trustOrigin: vi.fn(),
    onOpenRequest(decide) {
      seen.mayOpen = decide;
    },
    onPrompt: () => {},
    onActivate(listener) {
      seen.activate = listener;
    },
    makeTray(made) {
      seen.tray = made;
      return { isShown: tray };
    },
    relaunch: vi.fn(),
    quit: vi.fn(),
  } satisfies ShellPlatform;
  return { platform, seen };
}

test("a server that answers, whatever it says, is taken as it is", async () => {
  const { platform, seen } = desk({ answer: 1 });
  const loadServer = vi.fn();
  await startShell(platform, { port, loadServer });
  expect(loadServer).not.toHaveBeenCalled();
  expect(globalThis.__velmoraShellRestart).toBeUndefined();
  expect(platform.trustOrigin).toHaveBeenCalledWith(`http://localhost:${port}`);
  expect(seen.windows).toMatchObject([
    { page: { address: `http://localhost:${port}/host` }, width: 700, height: 690 },
  ]);
  seen.windows[0]?.onCloseRequest?.();
  await soon(() => expect(platform.quit).toHaveBeenCalled());
});

test.each([
  ["keep", 0, false, false],
  ["stop", 1, false, true],
  ["cancel", 2, true, false],
])("closing the console asks, and %s does so", async (_name, answer, staysOpen, ends) => {
  const { platform, seen } = desk({ answer });
  await startShell(platform, { port, loadServer: await notRunning() });
  seen.windows[0]?.onCloseRequest?.();
  seen.windows[0]?.onCloseRequest?.();
  await soon(() => expect(seen.windows[0]?.isOpen).toBe(staysOpen));
  await new Promise((resolve) => setImmediate(resolve));
  expect(seen.asked).toBe(1);
  expect(closeServer).toHaveBeenCalledTimes(ends ? 1 : 0);
  expect(platform.quit).toHaveBeenCalledTimes(ends ? 1 : 0);

  if (ends) return;
  seen.activate();
  await soon(() => expect(seen.windows).toHaveLength(staysOpen ? 1 : 2));
  await soon(() => expect(seen.windows[0]?.focused).toBe(staysOpen ? 1 : 0));
});

test("the server's restart starts the whole shell again", async () => {
  const { platform } = desk();
  await startShell(platform, { port, loadServer: await notRunning() });
  globalThis.__velmoraShellRestart?.();
  expect(platform.relaunch).toHaveBeenCalled();
  expect(closeServer).not.toHaveBeenCalled();
});

test("a failed start shows why, as text, and leaves nothing running behind its window", async () => {
  await notRunning();
  const { platform, seen } = desk();
  const loadServer = async () => {
    throw new Error("<script>no disk</script>");
  };
  await startShell(platform, { port, loadServer });
  const { page } = seen.windows[0]!;
  expect(page).toHaveProperty("html", expect.stringContaining("Failed while loading server."));
  expect(page).toHaveProperty("html", expect.stringContaining("&#60;script&#62;no disk"));
  seen.windows[0]?.onCloseRequest?.();
  await soon(() => expect(platform.quit).toHaveBeenCalled());
  expect(seen.asked).toBe(0);
});

test("pages of the server open as windows, other web pages in the browser, the rest nowhere", async () => {
  const { platform, seen } = desk();
  await startShell(platform, { port, loadServer: vi.fn() });
  const performers = `http://192.0.2.7:${port}/`;
  expect(seen.mayOpen(`http://localhost:${port}/?project=Tide`)).toBe(true);
  for (const address of [
    performers,
    "https://example.org/",
    "file:///etc/passwd",
    "javascript:alert(1)",
    "about:blank",
  ])
    expect(seen.mayOpen(address)).toBe(false);
  expect(seen.inBrowser).toEqual([performers, "https://example.org/"]);
});

test("the tray opens the console and ends the server", async () => {
  const { platform, seen } = desk();
  await startShell(platform, { port, loadServer: await notRunning() });
  const entries = seen.tray?.menu.map((entry) => (entry === "separator" ? "-" : entry.label)) ?? [];
  expect([entries[0], entries[1], entries.at(-2), entries.at(-1)]).toEqual([
    "Open Velmora",
    "-",
    "-",
    "Quit (stops the server)",
  ]);
  for (const address of entries.slice(2, -2))
    expect(address).toMatch(new RegExp(`^Clients connect to: http://[\\d.]+:${port}/$`));
  const last = seen.tray?.menu.at(-1);
  if (typeof last === "object") last.run?.();
  await soon(() => expect(platform.quit).toHaveBeenCalled());
  expect(closeServer).toHaveBeenCalled();
  expect(seen.asked).toBe(0);
});

test.each([true, false])(
  "whoever keeps the server reads how to stop it later, unless a tray shows it: %s",
  async (tray) => {
    const { platform, seen } = desk({ tray });
    await startShell(platform, { port, loadServer: vi.fn() });
    seen.windows[0]?.onCloseRequest?.();
    await soon(() => expect(seen.windows[0]?.isOpen).toBe(false));
    expect(seen.question.includes("To stop the server later")).toBe(!tray);
  },
);

test("waiting for a server ends in time when it is not there and when it says nothing", async () => {
  await notRunning();
  const url = `http://localhost:${port}/`;
  await expect(waitForServer(url, 100)).rejects.toThrow("server did not start");
  http = createServer(() => {});
  await listen();
  await expect(waitForServer(url, 100)).rejects.toThrow("server did not start");
});
