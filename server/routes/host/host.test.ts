import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { serverForTests } from "../../serverForTests.ts";

const root = mkdtempSync(join(tmpdir(), "velmora-host-"));
const [source, installed] = [join(root, "source"), join(root, "installed")];
let server: Awaited<ReturnType<typeof serverForTests>>;

function git(folder: string, ...args: string[]) {
  const who = ["-c", "user.name=Ada", "-c", "user.email=ada@example.org"];
  return execFileSync("git", ["-C", folder, ...who, ...args], { encoding: "utf8", stdio: "pipe" }).trim();
}

const TIDE = "scores/demo-tide/score.svg";

function release(version: string) {
  writeFileSync(join(source, "VERSION"), `${version}\n`);
  writeFileSync(join(source, "package-lock.json"), `{"version":"${version}"}`);
  writeFileSync(join(source, TIDE), `<svg id="tide-${version}"/>`);
  git(source, "add", ".");
  git(source, "commit", "-qm", version);
}

beforeAll(async () => {
  mkdirSync(join(source, "scores/demo-tide"), { recursive: true });
  git(source, "init", "-q", "-b", "main");
  writeFileSync(join(source, "package.json"), '{"scripts":{"desktop":"true"}}');
  release("1.0.0");
  git(root, "clone", "-q", source, installed);
  vi.stubEnv("XDG_DATA_HOME", join(root, "home"));
  server = await serverForTests({}, { appDir: installed, demosDir: join(installed, "scores") });
});
afterAll(async () => {
  await server.end();
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true });
});

test("an update pulls what is new, and never over changes made here", async () => {
  const before = git(installed, "rev-parse", "--short", "HEAD");
  expect((await server.host.get("/api/update-check")).body).toEqual({
    git: true,
    branch: "main",
    commit: before,
  });
  expect((await server.host.post("/api/update")).body).toEqual({
    ok: true,
    changed: false,
    before,
    after: before,
  });
  release("1.1.0");
  expect((await server.host.post("/api/update")).body).toMatchObject({ ok: true, changed: true, before });
  expect((await server.get("/api/server-info")).body.version).toBe("1.1.0");

  release("1.2.0");
  writeFileSync(join(installed, "VERSION"), "mine");
  const refused = await server.host.post("/api/update");
  expect(refused.status).toBe(500);
  expect(refused.body.error).toMatch(/^git pull failed: .*(overwritten|commit)/);
  expect(readFileSync(join(installed, "VERSION"), "utf8")).toBe("mine");
}, 30_000);

test("an update passes what an installation and older versions have changed, and keeps a changed demo", async () => {
  git(installed, "checkout", "-q", "VERSION");
  writeFileSync(join(installed, "package-lock.json"), "as npm has it");
  writeFileSync(join(installed, TIDE), "<svg id='mine'/>");
  writeFileSync(join(installed, "scores/demo-tide/annotations.json"), "[]");
  for (const version of ["1.3.0", "1.4.0"]) {
    release(version);
    expect((await server.host.post("/api/update")).body).toMatchObject({ ok: true, changed: true });
    expect(readFileSync(join(installed, TIDE), "utf8")).toBe(`<svg id="tide-${version}"/>`);
    expect(readdirSync(join(installed, "scores/demo-tide"))).toEqual(["score.svg"]);
    expect((await server.get(`/${TIDE}`)).body).toBe("<svg id='mine'/>");
    await server.post("/save-preferences/demo-tide", { projectTitle: "Mine" });
  }
}, 30_000);

test.runIf(process.platform === "linux")("the menu entry starts this very installation", async () => {
  expect((await server.host.get("/api/launcher-status")).body).toEqual({ supported: true, installed: false });
  expect((await server.host.post("/api/install-launcher")).body).toEqual({ ok: true });
  expect((await server.host.get("/api/launcher-status")).body).toEqual({ supported: true, installed: true });
  const entry = readFileSync(join(root, "home/applications/velmora.desktop"), "utf8");
  expect(entry).toMatch(`\nPath=${installed}\n`);
  expect(entry).toMatch(`\nExec=env "PATH=${dirname(process.execPath)}:`);
});
