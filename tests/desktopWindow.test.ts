/*
 * Drives a real Chromium to check how a desktop shell's pages ask for text, open windows and
 * close. The first two tests share one browser started through Playwright, each with pages of its
 * own; the last spawns a separate process and talks to it over pipes. A local server answers every
 * request with the same one-link page, and its address is known only once the setup has run.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { AppWindow, type PageQuestion } from "../shell/chromium/appWindow.ts";
import { type DevTools, openDevTools } from "../shell/chromium/devTools.ts";
import { pageBridge } from "../shell/pageBridge.ts";
import { askForText } from "../shell/promptWindow.ts";
import type { ShellPlatform, ShellWindow, WindowOptions } from "../shell/shellPlatform.ts";
import { findChromium } from "../tools/chromium.mjs";

const http = createServer((_request, reply) =>
  reply.setHeader("content-type", "text/html").end('<a href="//192.0.2.7/" target="_blank">out</a>'),
);
let browser: Browser;
let address: string;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() });
  // Port 0 lets the system pick a free port, so the address can be read only after listening has
  // begun.
  await new Promise<void>((resolve) => http.listen(0, "localhost", resolve));
  address = `http://localhost:${(http.address() as AddressInfo).port}/`;
});
afterAll(async () => {
  await browser.close();
  http.close();
});

test("a page waits for the answer to its prompt, and opens only the windows it may", async () => {
  const asked: PageQuestion[] = [];
  const context = await browser.newContext();
  await context.addInitScript(`(${pageBridge})("https://shell.invalid/")`);
  await context.route("https://shell.invalid/", (route) => {
    const question: PageQuestion = route.request().postDataJSON();
    asked.push(question);
    // Stands in for the shell: a window is granted only on the local server, and a prompt gets its
    // own text back with "!" added, so "Jürg" becomes "Jürg!".
    const json = question.type === "open" ? question.address.startsWith(address) : `${question.text}!`;
    return route.fulfill({ json, headers: { "access-control-allow-origin": "*" } });
  });
  const page = await context.newPage();
  await page.goto(address);
  // A missing text and a null must both arrive as an empty string: undefined would come back as
  // "undefined!", not "!".
  const answers = await page.evaluate(() => [
    prompt("Wer <b>?", "Jürg"),
    prompt(),
    Reflect.apply(prompt, null, ["a", null]),
  ]);
  expect(answers).toEqual(["Jürg!", "!", "!"]);
  // Taking everything out of the list leaves only the questions about windows for the later
  // comparison.
  expect(asked.splice(0)[0]).toEqual({ type: "prompt", message: "Wer <b>?", text: "Jürg" });

  // The wait starts before the page opens its window, or the event could pass unheard.
  const opened = context.waitForEvent("page");
  expect(await page.evaluate(() => open("/score") !== null)).toBe(true);
  expect((await opened).url()).toBe(`${address}score`);
  expect(await page.evaluate(() => open("https://example.org/"))).toBeNull();
  await page.click("a");
  expect(asked.map((question) => question.address)).toEqual([
    `${address}score`,
    "https://example.org/",
    "http://192.0.2.7/",
  ]);
  // The first page and the granted one; both refusals opened nothing.
  expect(context.pages()).toHaveLength(2);
  await context.close();
});

// The keys also fix the tab order: text field, Cancel, then the accepting button. An empty string
// is an answer, null is none.
test.each([
  ["what is typed replaces the text", 'say "A"', ["x", "Enter"], "x"],
  ["Enter accepts, also on the Cancel button", 'say "A"', ["Tab", "Enter"], 'say "A"'],
  ["an empty text is a text", "", ["Tab", "Tab", "Space"], ""],
  ["Cancel answers nothing", "old", ["Tab", "Space"], null],
  ["Escape answers nothing", "old", ["Escape"], null],
])("in a prompt, %s", async (_name, text, keys, expected) => {
  const page: Page = await browser.newPage();
  const platform = {
    async openWindow(options: WindowOptions): Promise<ShellWindow> {
      // Has to exist before the content is set, so that the dialog can call it.
      await page.exposeFunction("promptReply", (answer: unknown) => options.onReply?.(answer));
      if ("html" in options.page) await page.setContent(options.page.html);
      return { focus() {}, close() {} };
    },
  } as Partial<ShellPlatform> as ShellPlatform;
  // Not awaited yet, because the answer comes only after the keys below are pressed.
  const answer = askForText(platform, { focus() {}, close() {} }, 'Name of "<b>"?', text);
  await page.getByLabel('Name of "<b>"?').waitFor();
  for (const key of keys) await page.keyboard.press(key);
  expect(await answer).toBe(expected);
  await page.close();
});

test("a window holds its closing back, and lets its page reload", async () => {
  const profile = mkdtempSync(join(tmpdir(), "velmora-window-"));
  const flags = ["--headless=new", "--no-first-run", `--user-data-dir=${profile}`, "--remote-debugging-pipe"];
  // Chromium refuses to start as root with its sandbox on; getuid is absent on Windows.
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  // Chromium reads commands from descriptor 3 and writes replies to descriptor 4.
  const program = spawn(findChromium()!, [...flags, "--app=data:text/html,begin"], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
  });
  const devTools = openDevTools(program.stdio[3] as Writable, program.stdio[4] as Readable);
  const [page, window] = await new Promise<[DevTools, AppWindow]>((resolve) => {
    devTools.browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      if (!targetInfo.url.endsWith("begin")) return;
      const target = devTools.page(sessionId);
      resolve([target, new AppWindow(devTools.browser, target, targetInfo.targetId)]);
    });
    // Sent after the listener is in place, since the window is reported through that event.
    void devTools.browser.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
    });
  });
  const visits: string[] = [];
  const onCloseRequest = vi.fn();
  page.on("Page.frameNavigated", ({ frame }) => visits.push(frame.url));
  page.on("Page.loadEventFired", () => visits.push("loaded"));
  const visited = (times: number) => {
    // For two visits: address, "loaded", address, "loaded". Whatever came before the first visit
    // is left out.
    const wanted = Array.from({ length: times }, () => [address, "loaded"]).flat();
    return vi.waitFor(() => expect(visits.slice(visits.indexOf(address))).toEqual(wanted), 20_000);
  };
  await window.prepare(() => null);
  await window.open({ page: { address }, width: 700, height: 690, onCloseRequest });
  await visited(1);
  await page.send("Runtime.evaluate", { expression: "location.reload()" });
  await visited(2);
  expect(onCloseRequest).not.toHaveBeenCalled();

  await page.send("Page.close");
  await vi.waitFor(() => expect(onCloseRequest).toHaveBeenCalledOnce(), 20_000);
  // The page still answers and has its one link, so the request to close did not destroy it.
  const { result } = await page.send("Runtime.evaluate", { expression: "document.links.length" });
  expect(result.value).toBe(1);

  const ended = new Promise((resolve) => program.on("exit", resolve));
  await devTools.browser.send("Browser.close");
  await ended;
  // Only after the exit, as a running browser still writes to its profile.
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});
