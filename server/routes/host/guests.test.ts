/*
 * Checks how the server tells its host from guests, and what it denies to guests. The first tables
 * call the deciding functions directly with hand-made headers and sockets. Most of the rest sends
 * real requests to one running server with a single project, Tide: `server.get`, `server.post` and
 * `server.ask` come in as a guest, `server.host` as the host's console. These tests share that
 * server's files and settings, so one that changes them must put back what the others need.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { isIPv6 } from "node:net";
import { hostname, networkInterfaces } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { form, serverForTests } from "../../serverForTests.ts";
import { isForeignPage, isFromThisMachine, isSentHere } from "../requests/callers.ts";
import { isHost, makeHostDoor } from "../requests/hostDoor.ts";

let server: Awaited<ReturnType<typeof serverForTests>>;
beforeAll(async () => {
  server = await serverForTests({ "projects/Tide/score.svg": "<svg/>" });
});
afterAll(() => server.end());

/**
 * The last address that the network interfaces report, so that a row can use one that really
 * belongs to the machine running the test. Loopback serves when there is none.
 */
const ownAddress = Object.values(networkInterfaces()).flat().at(-1)?.address ?? "127.0.0.1";
/**
 * In a Host header an IPv6 address needs brackets, or its colons would run into the one before the
 * port.
 */
const nameInAddress = isIPv6(ownAddress) ? `[${ownAddress}]` : ownAddress;

// The columns are the connection's address, the Host header, further headers and the verdict. A
// loopback connection is not enough by itself: the Host must also name this machine, and no header
// may point to a proxy or to a page from elsewhere.
test.each([
  ["127.0.0.1", "localhost:8001", {}, true],
  ["127.0.0.1", "localhost:8001", { origin: "http://localhost:8001" }, true],
  ["::1", "[::1]:8001", {}, true],
  [`::ffff:${ownAddress}`, `${nameInAddress}:8001`, { referer: `http://${nameInAddress}:8001/host` }, true],
  ["127.0.0.1", `${hostname().toUpperCase()}:8001`, {}, true],
  ["203.0.113.9", "localhost:8001", {}, false],
  ["::ffff:203.0.113.9", "192.0.2.1:8001", {}, false],
  ["127.0.0.1", "rebound.example:8001", {}, false],
  ["127.0.0.1", undefined, {}, false],
  // Proxies on this machine, some of which name neither themselves nor who asks.
  ["127.0.0.1", "localhost:8001", { "x-forwarded-for": "203.0.113.9" }, false],
  ["127.0.0.1", "localhost:8001", { origin: "https://score.example.org" }, false],
  ["127.0.0.1", "localhost:8001", { referer: "https://score.example.org/host" }, false],
  ["127.0.0.1", hostname(), { origin: `http://${hostname()}` }, false],
  ["127.0.0.1", "192.0.2.1:8001", { origin: "http://192.0.2.1:8001" }, false],
  // A tunnel from the host's laptop to a server without a screen.
  ["127.0.0.1", "localhost:9000", { origin: "http://localhost:9000" }, true],
])(
  "a client at %s that asks %s, %j: does it seem to be the host's? %s",
  (remoteAddress, host, headers, isHost) => {
    // The local port stays 8001 in every row, so the last row shows that a Host with another port
    // is accepted when the origin agrees with it.
    const socket = { remoteAddress, localPort: 8001 } as Parameters<typeof isFromThisMachine>[0]["socket"];
    expect(isFromThisMachine({ headers: { host, ...headers }, socket })).toBe(isHost);
  },
);

// A port is part of an origin, so the same name without 8001 is already foreign. Browsers send the
// word null for pages without an origin of their own, such as sandboxed frames.
test.each([
  [undefined, false],
  ["http://hall.local:8001", false],
  ["http://hall.local", true],
  ["http://evil.example:8001", true],
  ["null", true],
])("a page of %s is foreign: %s", (origin, isForeign) => {
  expect(isForeignPage({ host: "hall.local:8001", origin })).toBe(isForeign);
});

/**
 * Only the first label of the machine's name is used, because the rows put their own endings after
 * it: `.local` is accepted, any other domain behind the same label is not.
 */
const machine = hostname().split(".")[0]?.toLowerCase();

test.each([
  ["192.0.2.1:8001", true],
  ["[::1]:8001", true],
  ["localhost", true],
  [`${machine}.local:8001`, true],
  [`${machine}.evil.example`, false],
  ["rebound.example:8001", false],
  ["score.example.org", true],
])("%s is an address of this server: %s", (host, isOurs) => {
  // The second argument is the public address, and it is the reason why the last row counts as
  // ours.
  expect(isSentHere({ host }, new URL("https://score.example.org/"))).toBe(isOurs);
});

test("behind a proxy that names another host, pages under its address are this server's own", () => {
  // The proxy passes on its own Host while the browser's origin keeps the public name. The two
  // differ, so only the public address given as second argument can reconcile them.
  const headers = { host: "127.0.0.1:8001", origin: "https://score.example.org" };
  expect(isForeignPage(headers, new URL("https://score.example.org"))).toBe(false);
  expect(isForeignPage(headers)).toBe(true);
});

test.each([
  ["POST", "/api/migrate-projects"],
  ["POST", "/api/restart"],
  ["POST", "/api/server-config"],
  ["POST", "/api/osc-config"],
  ["GET", "/api/browse-dirs?path=/"],
  ["POST", "/api/browse-mkdir"],
  ["POST", "/api/install-launcher"],
  ["POST", "/api/update"],
  ["GET", "/api/server-log?since=0"],
  ["POST", "/api/audio-search-path"],
  ["DELETE", "/api/audio-search-path"],
])("nobody may %s %s but the host's console, not even from the host's computer", async (method, path) => {
  const { status, body } = await server.ask(method, path);
  // Status and message are compared together, so a failure shows both at once.
  expect([status, body.error]).toEqual([403, expect.stringContaining("It opens at /host")]);
});

test.each([
  ["its own pages", {}, true],
  ["scores on the same computer", { origin: "http://localhost:8001", "sec-fetch-site": "same-site" }, false],
  // Pictures and scripts are asked for without an origin.
  ["what a score shows", { "sec-fetch-site": "same-site" }, false],
  ["a page under a name that was led here", { host: `${hostname()}:28001` }, false],
  ["a site elsewhere", { origin: "http://evil.example", "sec-fetch-site": "cross-site" }, false],
])("the host's port takes orders from %s: %j, %s", (_who, headers, may) => {
  // A row's headers are spread last and may replace the default Host, as the row with the
  // machine's name does.
  expect(isHost({ server: makeHostDoor(), headers: { host: "127.0.0.1:28001", ...headers } })).toBe(may);
});

test("where the host's console is, nothing of a score is served, and no page holds it in a frame", async () => {
  for (const path of ["/scores/Tide/score.svg", "/index.html", "/api/annotations/Tide", "/config"])
    expect((await server.host.get(path)).status, path).toBe(404);
  // The console's port is not fixed, so its origin is taken from what the server tells about
  // itself.
  const page = await fetch(
    `${new URL((await server.get("/api/server-info")).body.console).origin}/early/darkMode.js`,
  );
  expect(page.headers.get("content-security-policy")).toBe("frame-ancestors 'none'");
});

test("only the host's computer is told where the host's console is", async () => {
  // The test always connects from this computer; the forwarding header makes the request look like
  // one that a proxy passed on for somebody else.
  const guest = { "x-forwarded-for": "203.0.113.9" };
  expect((await server.get("/api/server-info", guest)).body.console).toBeUndefined();
  expect((await server.get("/api/server-info")).body.console).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/host$/);
});

test("a guest sees no way to change the host", async () => {
  expect((await server.get("/api/server-config")).body.canEdit).toBe(false);
  expect((await server.get("/api/launcher-status")).body.supported).toBe(false);
  expect((await server.get("/api/update-check")).body.git).toBe(false);
});

test("requests that no page of this server sends change nothing, and each is told why", async () => {
  const save = (body: unknown, headers = {}) => server.post("/save-preferences/Tide", body, headers);
  // The requests run one after another while this array is built. Some bodies are valid JSON and
  // still refused: a list where an object is expected, and 3000 nested brackets. `Tide%252Fx`
  // decoded once is the plain name `Tide%2Fx`, which no project has, hence 404 and not 400.
  const refused = [
    [403, await save({}, { origin: "http://evil.example" })],
    [415, await save("{}", { "content-type": "text/plain" })],
    [400, await save('{"a":')],
    [400, await save([])],
    [400, await save(`{"a":${"[".repeat(3000)}${"]".repeat(3000)}}`)],
    // More than waits on the way, so that its sender still sends when the refusal comes.
    [413, await save("x".repeat(6 * 2 ** 20))],
    [404, await server.post("/save-preferences/Nowhere", {})],
    [404, await server.post("/save-preferences/__proto__", {})],
    [400, await server.post("/save-preferences/..%2Fdemos", {})],
    [400, await server.post("/save-preferences/%2E%2E%5Cdemos", {})],
    [404, await server.post("/save-preferences/Tide%252Fx", {})],
  ] as const;
  for (const [status, answer] of refused) {
    expect(answer.status, JSON.stringify(answer.body)).toBe(status);
    // Each reason must read as a sentence: a capital or a quotation mark first, at least ten more
    // characters, then a full stop.
    expect(answer.body.error).toMatch(/^[A-Z"].{10,}\.$/);
  }
  // A refusal could still have written something, so the disk is looked at too. This holds only
  // while no earlier test saves preferences for Tide.
  expect(existsSync(join(server.root, "projects/Tide/preferences.json"))).toBe(false);
  expect(existsSync(join(server.root, "projects/Nowhere"))).toBe(false);
});

test("a folder that is no project is nobody's business, and no guest makes one of it", async () => {
  const place = join(server.root, "home");
  for (const [file, text] of [
    ["Documents/diary.txt", "secret"],
    ["Documents/pages/.keep", ""],
    ["Other program/preferences.json", '{"token":"secret"}'],
  ] as const) {
    mkdirSync(dirname(join(place, file)), { recursive: true });
    writeFileSync(join(place, file), text);
  }
  // Kept for the last step of this test, since the tests after it need Tide again.
  const before = (await server.host.get("/api/server-config")).body.projectsDir;
  expect((await server.host.post("/api/server-config", { projectsDir: place })).status).toBe(200);
  expect((await server.get("/api/projects")).body.map(({ name }: { name: string }) => name)).toEqual([]);
  for (const file of ["Documents/", "Documents/diary.txt", "Other%20program/preferences.json"])
    expect((await server.get(`/scores/${file}`)).status, file).toBe(404);
  const score = form(["path", "score.svg"], ["file", new File(["<svg/>"], "score.svg")]);
  expect((await server.post("/api/project/Documents/file", score)).status).toBe(404);
  expect((await server.post("/save-preferences/Documents", { darkMode: true })).status).toBe(404);
  // The name is taken by an ordinary folder, so creating a project answers with a conflict instead
  // of adopting the folder.
  expect((await server.post("/api/project/new", { name: "Documents" })).status).toBe(409);
  expect((await server.post("/api/project/Other%20program/new-page", {})).status).toBe(404);

  // Nor later, by what was made while that folder held the projects itself.
  await server.host.post("/api/server-config", { projectsDir: join(place, "Letters") });
  // These projects are named like the things found inside a project. Once the parent folder holds
  // the projects, Letters contains them all and must still not be listed as a project.
  for (const name of ["pages", "Pages.", "score.svg", "preferences.json"])
    await server.post("/api/project/new", { name });
  await server.host.post("/api/server-config", { projectsDir: place });
  expect((await server.get("/api/projects")).body).toEqual([]);
  await server.host.post("/api/server-config", { projectsDir: before });
});

test("names such as __proto__ are kept like any other", async () => {
  // Written as text, because `__proto__` in an object literal would set the prototype and vanish
  // when turned into JSON.
  const sent = '{"__proto__":{"visible":false},"constructor":{"visible":true}}';
  expect((await server.post("/api/ui-state/Tide", sent)).status).toBe(200);
  const stored = readFileSync(join(server.root, "projects/Tide/ui-state.json"), "utf8");
  // Parsing and writing again removes the file's spacing, so only names, values and their order
  // are compared.
  expect(JSON.stringify(JSON.parse(stored))).toBe(sent);
  expect(JSON.stringify((await server.get("/api/ui-state/Tide")).body)).toBe(sent);
});
