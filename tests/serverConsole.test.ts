/*
 * Starts a real server on a temporary folder and drives its console page at /host in Chromium. One
 * browser serves the whole run, while each test has its own folder, server and page, cleared away
 * afterwards. The variable server may change within a test, since a restart puts a new one there
 * on the same port; the helpers therefore read it at each call. Where a test needs an answer that
 * the server would not give, or gives too soon, a route in the browser replaces or delays it.
 */
import { existsSync, mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { portForTests } from "../server/portForTests.ts";
import { recordConsole } from "../server/serverLog.ts";
import { type RunningServer, startServer } from "../server/startServer.ts";
import { findChromium } from "../tools/chromium.mjs";

/**
 * With this header a request counts as coming from elsewhere, although the browser runs on the
 * server's own computer.
 */
const asGuest = { "x-forwarded-for": "192.0.2.99" };
const written = { log() {}, warn() {}, error() {} };
let browser: Browser;
let root: string;
let server: RunningServer;
let page: Page;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() });
});
afterAll(() => browser.close());

beforeEach(async () => {
  // The temporary folder may lie behind a symbolic link. The path is resolved because a test
  // compares the folder named on the page with one built from root, letter by letter.
  root = realpathSync(mkdtempSync(join(tmpdir(), "velmora-console-")));
  for (const folder of ["home", "demos/demo-one", "demos/Stray"])
    mkdirSync(join(root, folder), { recursive: true });
  for (const name of ["demo-one", "Stray"]) writeFileSync(join(root, `demos/${name}/score.svg`), "<svg/>");
  server = await start(await portForTests());
  page = await browser.newPage();
});
afterEach(async () => {
  // Closing the context, not just the page, also ends popups and the routes set on the context.
  // The folder goes last, once the server no longer uses it.
  await page.context().close();
  await server.close();
  rmSync(root, { recursive: true });
});

function start(port: number): Promise<RunningServer> {
  return startServer({
    port,
    projectsDir: join(root, "home"),
    demosDir: join(root, "demos"),
    settingsFile: join(root, "settings.json"),
    osc: { in: 0, out: [{ host: "127.0.0.1", port: 57120 }] },
    log: recordConsole(written),
    // The old server must be closed first, because the new one takes the same port. Storing it in
    // server lets address and the cleanup reach the one that is running.
    restart: async () => {
      await server.close();
      server = await start(server.port);
    },
  });
}

const address = () => `http://localhost:${server.port}/host`;
const text = (selector: string) => page.locator(selector).textContent();
const shown = (selector: string) => page.locator(selector).isVisible();

const soon = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 });

/** Answers a route in the server's place. */
async function pretend(path: string, answer: unknown): Promise<void> {
  // A function is asked anew for each request, so a test can change its answer over time; any
  // other value is sent the same each time.
  const body = (asked: string) => (typeof answer === "function" ? answer(asked) : answer);
  await page.route(`**${path}*`, (route) => route.fulfill({ json: body(route.request().url()) }));
}

test("on a first visit a folder is made and chosen, and stray projects move there", async () => {
  await page.goto(address());
  await page.click("#firstrun-choose");
  await page.click("text=+ folder");
  await page.fill("#new-folder-name", "Concerts");
  await page.keyboard.press("Enter");
  // Waits until the tree stands in the new, empty folder, or the next click could choose the
  // folder above it.
  await page.locator("#tree", { hasText: "(no subfolders)" }).waitFor();
  await page.click("text=Use this folder");
  const folder = join(root, "home/Concerts");
  await soon(() => text("#settings-msg")).toBe(`✓ Projects folder set to ${folder}`);
  expect(await shown("#firstrun-section")).toBe(false);

  // The folder demo-one lies beside Stray and has a score too, but must not be offered for moving.
  await soon(() => text("#migrate-list")).toBe("Stray");
  await page.click("#migrate");
  await soon(() => shown("#migrate-section")).toBe(false);
  expect(await text("#settings-msg")).toBe("✓ Moved 1 project(s)");
  expect(existsSync(join(folder, "Stray/score.svg"))).toBe(true);
});

test("OSC goes to the destinations that were applied, and says why a port is refused", async () => {
  await page.goto(address());
  await soon(() => page.locator("#osc-dests .row").count()).toBe(1);
  // The last destination cannot be removed, so the button of a single row is disabled.
  expect(await page.isDisabled("#osc-dests button")).toBe(true);
  await page.fill("#osc-dests .port", "");
  await page.click("#osc-save");
  expect(await text("#osc-msg")).toBe("Add at least one destination");

  await page.fill("#osc-dests .port", "57121");
  expect(await text("#osc-dests .osc-note")).toBe("— Velmora's own input");
  await page.click("#osc-add");
  // Typed without a click, so adding a row has to put the focus into its port field.
  await page.keyboard.type("53280");
  await page.fill("#osc-in", "70000");
  await page.click("#osc-save");
  await soon(() => text("#osc-msg")).toMatch("must be a port from 1 to 65535");

  await page.fill("#osc-in", String(server.port));
  await page.click("#osc-save");
  await soon(() => text("#osc-msg")).toBe(
    `✓ listening on ${server.port}, sending to 127.0.0.1:57121, 127.0.0.1:53280`,
  );
  await page.click("#osc-save");
  await soon(() => text("#osc-msg")).toBe("✓ Nothing to change");
});

test.each(["/api/server-config", "/api/migratable-projects"])(
  "a guest reads and changes nothing, also when %s is answered last",
  async (late) => {
    await page.setExtraHTTPHeaders(asGuest);
    // Holds back one of the two answers for 300 ms so that it comes last. The test runs once for
    // each, since a late answer must not bring back what the other has hidden.
    await page.route(`**${late}`, async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 300));
      await route.continue();
    });
    // Has to listen before the page is opened, or the answer might pass unheard.
    const answered = page.waitForResponse(`**${late}`);
    await page.goto(address());
    await answered;
    await soon(() => text("#osc-msg")).toMatch("Ports can only be changed on the computer");
    expect(await text("#settings-msg")).toMatch("Settings can only be changed on the computer");
    const fields = page.locator("input:visible, #osc-dests button, #osc-add");
    for (const field of await fields.all()) expect(await field.isDisabled()).toBe(true);
    const changing = [
      "#restart-btn",
      "#browse",
      "#save",
      "#osc-save",
      "#firstrun-section",
      "#migrate-section",
    ];
    // The selector is compared along with its state so that a failure names the part that was
    // shown.
    for (const selector of [...changing, "#log-section"])
      expect([selector, await shown(selector)]).toEqual([selector, false]);
  },
);

test.each([
  [
    { in: "flag", out: "file" },
    true,
    false,
    "⚠ Set at startup, so fixed here: the listening port (command line).",
  ],
  [
    { in: "file", out: "env" },
    false,
    true,
    "⚠ Set at startup, so fixed here: the destinations (environment).",
  ],
])("what the start has fixed (%j) stays fixed", async (source, listening, destinations, notice) => {
  // Two destinations are needed: with a single one the remove button would be disabled anyway,
  // whatever the start has fixed.
  const out = [1, 2].map((port) => ({ host: "127.0.0.1", port }));
  await pretend("/api/server-config", { projectsDir: "/p", canEdit: true, osc: { in: 57121, out, source } });
  await page.goto(address());
  await soon(() => text("#osc-msg")).toBe(notice);
  expect(await page.isDisabled("#osc-in")).toBe(listening);
  for (const part of [".osc-host", ".port", "button"])
    expect(await page.locator(`#osc-dests ${part}`).first().isDisabled()).toBe(destinations);
});

test("the log keeps its newest lines and leaves a reader where he reads", async () => {
  const entries = (count: number) =>
    Array.from({ length: count }, (_, at) => ({ ts: 0, text: `<b>${at}</b>`, level: "log" }));
  let waiting = entries(700);
  // Emptying the list hands each line over once, as later requests get nothing until waiting is
  // filled again.
  await pretend("/api/server-log", () => ({ ok: true, entries: waiting.splice(0), seq: 700 }));
  await page.goto(address());
  const log = page.locator("#log");
  await soon(() => log.locator("div").count()).toBe(600);
  // Of 700 lines the newest 600 stay, numbers 100 to 699. The tags must appear as text, so a
  // logged line cannot become markup.
  expect(await log.locator("div").last().textContent()).toMatch(/^\d\d:\d\d:\d\d {2}<b>699<\/b>$/);
  // The distance in pixels from the view to the end of the log: a height of 9000, a box of 300 and
  // a scroll of 8700 give 0.
  const toEnd = () => log.evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop);
  expect(await toEnd()).toBeLessThan(1);

  await log.evaluate((box) => box.scrollTo(0, 500));
  waiting = entries(3);
  await soon(() => log.locator("div").last().textContent()).toMatch("<b>2</b>");
  // The reader has scrolled up, so new lines may not pull the view down to the end.
  expect(await toEnd()).toBeGreaterThan(1000);

  await page.click("#log-toggle");
  await page.reload();
  await page.locator("#log-section").waitFor();
  expect(await log.isVisible()).toBe(false);
});

test("a restart reloads the page once the server is back, and a lost server is told", async () => {
  await page.goto(address());
  await page.locator("#log-section").waitFor();
  // Set up before the click, as the load event could otherwise be over before anyone waits for it.
  const reloaded = page.waitForEvent("load");
  await page.click("#restart-btn");
  await reloaded;

  await page.locator("#log-section").waitFor();
  await server.close();
  await soon(() => text("#running-text")).toBe("Server not answering");
  // Takes the same port again, so the open page can find the server without being reloaded.
  server = await start(server.port);
  await vi.waitFor(async () => expect(await text("#running-text")).toBe("Server running"), 10_000);
});

test("the settings of a score page lead the host to the console, however busy the computer is", async () => {
  // Set on the context and not on the page, so that the delay also holds for the console, which
  // opens as a popup in the same context.
  await page.context().route("**/api/server-info", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await page.goto(new URL("/", address()).href);
  await page.evaluate("openServerSettingsDialog()");
  const opening = page.waitForEvent("popup");
  await page.click("#velmora-settings-change");
  const console = await opening;
  await console.locator("#log-section").waitFor();
  expect(console.url()).toMatch(server.consoleAddress);
  expect(await console.isVisible("#restart-btn")).toBe(true);
});

test("through a tunnel for the scores alone, the console's page shows the addresses, and which port is missing", async () => {
  const { origin, port } = new URL(server.consoleAddress);
  // Refuses all requests to the console's own origin, as when a tunnel carries the scores' port
  // alone.
  await page.route(`${origin}/**`, (route) => route.abort("connectionrefused"));
  await page.goto(address());
  await soon(() => text("#tunnel-ssh")).toBe(`-L ${port}:localhost:${port}`);
  expect(await page.getAttribute("#tunnel-console", "href")).toBe(server.consoleAddress);
  await soon(() => text("#urls")).not.toMatch("detecting");
  // The page must stay where it is and show the help, not move on to an address that does not
  // answer.
  expect(page.url()).toBe(address());
});

test("a route that the running server lacks asks for a restart", async () => {
  // Answers in the server's place, so no restart takes place; the page has to make sense of the
  // 404 alone.
  await page.route("**/api/restart", (route) => route.fulfill({ status: 404, body: "not found" }));
  await page.goto(address());
  await page.click("#restart-btn");
  await soon(() => text("#restart-msg")).toBe(
    "✗ the running server is an older version — restart it once manually",
  );
});
