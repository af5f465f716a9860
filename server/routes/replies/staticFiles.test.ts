import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningServer, startServer } from "../../startServer.ts";

const root = mkdtempSync(join(tmpdir(), "velmora-files-"));
const score = `<svg xmlns="http://www.w3.org/2000/svg">${"<path d='M0 0L9 9'/>".repeat(200)}</svg>`;
let server: RunningServer;
let address: string;

function write(path: string, text: string) {
  mkdirSync(join(root, path, ".."), { recursive: true });
  writeFileSync(join(root, path), text);
}

beforeAll(async () => {
  write("secret.txt", "secret");
  write("public/index.html", "<title>Score</title>");
  write("public/client/paramBus.js", "1");
  write("public/client/chunks/a-1F.js", "1");
  write("public/host/index.html", "<title>Console</title>");
  write("public/docs/site/cues/index.html", "<title>Cues</title>");
  write("projects/étude 50% & <one>/score.svg", score);
  write("projects/étude 50% & <one>/pages/b.svg", "<svg/>");
  write("projects/étude 50% & <one>/pages/A b.svg", "<svg/>");
  write("projects/étude 50% & <one>/pages/.hidden.svg", "<svg/>");
  write("projects/étude 50% & <one>/audio/tone.wav", "0123456789");
  write("projects/empty/notes.txt", "no project");
  write("demos/demo-one/preferences.json", '{"demoCategory":"first"}');
  symlinkSync(join(root, "projects/empty"), join(root, "projects/étude 50% & <one>/texts"));
  server = await startServer({
    port: 0,
    publicDir: join(root, "public"),
    projectsDir: join(root, "projects"),
    demosDir: join(root, "demos"),
  });
  address = `http://127.0.0.1:${server.port}`;
});

afterAll(async () => {
  await server.close();
  rmSync(root, { recursive: true });
});

const project = () => `${address}/scores/${encodeURIComponent("étude 50% & <one>")}`;

test("folders answer a listing whose links lead to the entries", async () => {
  const links = async (url: string) => {
    const page = await (await fetch(url)).text();
    return [...page.matchAll(/href="([^"]*)"/g)].map(([, link]) => link);
  };
  const name = encodeURIComponent("étude 50% & <one>");
  expect(await links(`${address}/scores/`)).toEqual([`/scores/${name}/`, "/scores/demo-one/"]);
  const pages = await links(`${project()}/pages`);
  expect(pages).toEqual([`/scores/${name}/pages/A%20b.svg`, `/scores/${name}/pages/b.svg`]);
  expect((await fetch(address + pages[0])).status).toBe(200);
  // As a browser sends a name that nobody encoded.
  expect((await fetch(`${address}/scores/étude 50% & <one>/pages/b.svg`)).status).toBe(200);
});

test("an unchanged file is answered with 304, a saved one anew, and HEAD like GET", async () => {
  const url = `${project()}/score.svg`;
  const first = await fetch(url);
  expect(first.headers.get("content-type")).toBe("image/svg+xml");
  expect(first.headers.get("content-encoding")).toBe("gzip");
  expect(first.headers.get("content-security-policy")).toMatch(/^sandbox(?!.*allow-scripts)/);
  expect(await first.text()).toBe(score);
  const head = await fetch(url, { method: "HEAD" });
  for (const name of ["last-modified", "etag", "content-type", "content-length"]) {
    expect(head.headers.get(name), name).toBe(first.headers.get(name));
  }
  const etag = first.headers.get("etag") ?? "";
  const again = () => fetch(url, { headers: { "if-none-match": etag } });
  expect((await again()).status).toBe(304);
  utimesSync(join(root, "projects/étude 50% & <one>/score.svg"), new Date(), new Date(Date.now() + 5000));
  expect((await again()).status).toBe(200);
});

test.each([
  ["bytes=2-4", 206, "234", "bytes 2-4/10"],
  ["bytes=7-", 206, "789", "bytes 7-9/10"],
  ["bytes=-2", 206, "89", "bytes 8-9/10"],
  ["bytes=5-99", 206, "56789", "bytes 5-9/10"],
  ["bytes=0-1,4-5", 200, "0123456789", null],
  ["bytes=10-", 416, undefined, "bytes */10"],
])("range %s", async (range, status, body, contentRange) => {
  const answer = await fetch(`${project()}/audio/tone.wav`, { headers: { range } });
  expect(answer.status).toBe(status);
  expect(answer.headers.get("content-range")).toBe(contentRange);
  if (body) expect(await answer.text()).toBe(body);
});

test.each([
  ["/", "/", "Score"],
  ["/?project=a/b", "/?project=a/b", "Score"],
  ["/host", "/host", "Console"],
  ["/host.html", "/host.html", "Console"],
  ["/velmora/docs/cues", "/velmora/docs/cues/", "Cues"],
  ["/scores", "/scores/", "demo-one"],
])("%s is the page at %s", async (path, end, title) => {
  const page = await fetch(address + path);
  expect(page.url).toBe(address + end);
  expect(page.headers.get("content-type")).toMatch("text/html");
  expect(await page.text()).toMatch(title);
});

test("whoever mistypes an address gets a page that leads on, and a program its JSON", async () => {
  const visit = { headers: { accept: "text/html,application/xhtml+xml,*/*;q=0.8" } };
  const page = await fetch(`${address}/hosts`, visit);
  expect([page.status, page.headers.get("content-type")]).toEqual([404, "text/html; charset=utf-8"]);
  expect(await page.text()).toContain('<a href="/">');
  const answer = await fetch(`${address}/hosts`);
  expect([answer.status, await answer.json()]).toEqual([
    404,
    { ok: false, error: "There is nothing at this address." },
  ]);
});

test("a packed drawing that says less of itself than it holds is not held for each who asks", async () => {
  const packed = gzipSync(randomBytes(33 * 2 ** 20), { level: 0 });
  packed.writeUInt32LE(100, packed.length - 4);
  writeFileSync(join(root, "projects/étude 50% & <one>/texts.svgz"), packed);
  const head = await fetch(`${project()}/texts.svgz`, { method: "HEAD" });
  // Only what is held is sent as it lies on the disk.
  expect(head.headers.get("content-encoding")).toBeNull();
  expect(Number(head.headers.get("content-length"))).toBeGreaterThan(32 * 2 ** 20);
});

test("the owner's links inside a project are followed", async () => {
  expect(await (await fetch(`${project()}/texts/notes.txt`)).text()).toBe("no project");
});

/** A bare socket, since clients tidy a path before they send it. */
function askRaw(path: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const socket = connect(server.port, "127.0.0.1", () =>
      socket.write(`GET ${path} HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n`),
    );
    let answer = "";
    socket.on("data", (data) => (answer += data));
    socket.on("end", () => resolve(answer));
    socket.on("error", reject);
  });
}

test.each([
  "/../secret.txt",
  "/scores/../../secret.txt",
  "/scores/empty/../../secret.txt",
  "/scores/empty/..%2f..%2fsecret.txt",
  "/scores/empty/%2e%2e/%2e%2e/secret.txt",
  "/scores/empty/%252e%252e/%252e%252e/secret.txt",
  "/scores/..%5c..%5csecret.txt",
  "/scores//empty/notes.txt",
  "/scores/empty/notes.txt%00.svg",
  "/scores/%C3%A9tude%2050%25%20%26%20%3Cone%3E/pages/.hidden.svg",
  "/scores/__proto__/notes.txt",
  "/client/missing.js",
])("%s is not found", async (path) => {
  const answer = await askRaw(path);
  expect(answer).toMatch(/^HTTP\/1.1 404 /);
  expect(answer).toMatch(/"error":"/);
  expect(answer).not.toMatch("secret\n");
});

test("a browser keeps the scripts that cannot change, and never a missing one", async () => {
  const ruleOf = async (path: string) =>
    (await fetch(`${address}/client/${path}`)).headers.get("cache-control");
  expect(await ruleOf("chunks/a-1F.js")).toContain("immutable");
  expect(await ruleOf("paramBus.js")).toBe("no-cache");
  expect(await ruleOf("chunks/gone.js")).toBeNull();
});
