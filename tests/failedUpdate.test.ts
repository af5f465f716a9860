import { type ChildProcess, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import {
  appendFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { findFreePort } from "./stage.ts";

const root = join(import.meta.dirname, "..");
const copy = mkdtempSync(join(tmpdir(), "velmora-update-"));
let server: ChildProcess | undefined;

/** An installation that has run, and what it needs. */
beforeAll(() => {
  const parts = ["client", "common", "dist", "public", "server", "shell", "tools", "VERSION"];
  for (const part of [...parts, "package.json", "package-lock.json"])
    cpSync(join(root, part), join(copy, part), { recursive: true });
  mkdirSync(join(copy, "scores"));
  const modules = join(copy, "node_modules");
  mkdirSync(modules);
  for (const name of readdirSync(join(root, "node_modules")))
    symlinkSync(join(root, "node_modules", name), join(modules, name), "junction");
  rmSync(join(modules, ".velmora-installed"), { force: true });
  const lock = readFileSync(join(copy, "package-lock.json"));
  const wanted = createHash("sha256").update(lock).update(`${process.platform} ${process.arch}`);
  writeFileSync(join(modules, ".velmora-installed"), wanted.digest("hex"));
});
afterAll(async () => {
  const ended = new Promise((resolve) => server?.on("exit", resolve));
  if (server?.kill()) await ended;
  rmSync(copy, { recursive: true, force: true, maxRetries: 5 });
});

test("after an update that cannot be built, the former version starts, and says why", async () => {
  appendFileSync(join(copy, "client/system/app.ts"), "const mistake = ;\n");
  const port = await findFreePort();
  const started = spawn(process.execPath, [join(copy, "tools/start.mjs"), "--osc-in-port", `${port}`], {
    env: { ...process.env, VELMORA_PORT: `${port}`, XDG_CONFIG_HOME: copy, VELMORA_PROJECTS_DIR: copy },
  });
  server = started;
  let said = "";
  for (const stream of [started.stdout, started.stderr]) stream.on("data", (data) => (said += data));
  await vi.waitFor(() => expect(said).toMatch("as it was before its update"), 60_000);
  expect(said).toMatch("const mistake = ;");
  const page = await (await fetch(`http://127.0.0.1:${port}/`)).text();
  const [program] = /\/client\/chunks\/page-[^"]+/.exec(page) ?? [];
  expect((await fetch(`http://127.0.0.1:${port}${program}`)).status).toBe(200);
  expect(readdirSync(copy).filter((name) => name.startsWith("dist"))).toEqual(["dist"]);
});
