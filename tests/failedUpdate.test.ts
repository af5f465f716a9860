/*
 * Copies the program into a temporary folder, breaks one source there and starts it by its own
 * start script. The tests' server processes run from that copy, with settings and projects in it
 * too, so the checkout stays as it is. The single test goes through two starts in a fixed order:
 * the first server has to be running still when the second one starts. All servers are ended
 * before the folder is removed.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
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
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { portForTests } from "../server/portForTests.ts";

const root = join(import.meta.dirname, "..");
const copy = mkdtempSync(join(tmpdir(), "velmora-update-"));
const servers: ChildProcess[] = [];

/** An installation that has run, and what it needs. */
beforeAll(() => {
  const parts = ["client", "common", "dist", "public", "server", "shell", "tools", "VERSION"];
  for (const part of [...parts, "package.json", "package-lock.json"])
    cpSync(join(root, part), join(copy, part), { recursive: true });
  mkdirSync(join(copy, "scores"));
  const modules = join(copy, "node_modules");
  mkdirSync(modules);
  // Linking the packages one by one, and not the whole folder, lets the copy have a mark of its
  // own beside them.
  for (const name of readdirSync(join(root, "node_modules")))
    symlinkSync(join(root, "node_modules", name), join(modules, name), "junction");
  // The loop above may have linked the checkout's own mark; writing through that link would change
  // the file there, so the link goes first.
  rmSync(join(modules, ".velmora-installed"), { force: true });
  const lock = readFileSync(join(copy, "package-lock.json"));
  // The mark is a hash of the lock file's bytes followed by the system and processor, such as
  // "linux x64". A changed lock file would no longer match it.
  const wanted = createHash("sha256").update(lock).update(`${process.platform} ${process.arch}`);
  writeFileSync(join(modules, ".velmora-installed"), wanted.digest("hex"));
});
afterAll(async () => {
  for (const server of servers) {
    // Listening starts before the kill, so that the exit cannot be missed. For a process that has
    // already ended, kill answers false, and waiting would last for ever.
    const ended = new Promise((resolve) => server.on("exit", resolve));
    if (server.kill()) await ended;
  }
  rmSync(copy, { recursive: true, force: true, maxRetries: 5 });
});

/** Starts the installation as it stands, and answers its port and what it said once it ran as it was before. */
async function startAsBefore() {
  const port = await portForTests();
  const server = spawn(process.execPath, [join(copy, "tools/start.mjs"), "--osc-in-port", `${port}`], {
    env: { ...process.env, VELMORA_PORT: `${port}`, XDG_CONFIG_HOME: copy, VELMORA_PROJECTS_DIR: copy },
  });
  servers.push(server);
  // Both streams go into one text, so it does not matter on which of them a message comes.
  let said = "";
  for (const stream of [server.stdout, server.stderr]) stream.on("data", (data) => (said += data));
  await vi.waitFor(() => expect(said).toMatch("as it was before its update"), 60_000);
  // The text is handed over as it stands now; what the server says later is not in it.
  return { port, said };
}

async function findProgram(port: number): Promise<string> {
  const page = await (await fetch(`http://127.0.0.1:${port}/`)).text();
  // Takes the chunk's path from the page itself, up to the closing quote, because the rest of its
  // name differs between builds.
  const [program] = /\/client\/chunks\/page-[^"]+/.exec(page) ?? [];
  return `http://127.0.0.1:${port}${program}`;
}

test("after an update that cannot be built, the former version starts, and says why", async () => {
  const right = readFileSync(join(copy, "client/system/app.ts"));
  // This line cannot be parsed, and the test later looks for it in the output, as the reason that
  // is given.
  appendFileSync(join(copy, "client/system/app.ts"), "const mistake = ;\n");
  writeFileSync(join(copy, "VERSION"), "99.0.0\n");
  // Of builds that were killed.
  for (const left of ["dist-last", "dist-next-99999999-x"])
    mkdirSync(join(copy, left, "public"), { recursive: true });
  // Of a server that was killed, and whose port another program has by now.
  const other = createServer((_request, reply) => reply.end("another program")).listen(0);
  await once(other, "listening");
  writeFileSync(join(copy, `dist/runs-on-${(other.address() as AddressInfo).port}`), "");
  const { port, said } = await startAsBefore();
  other.close();
  expect(said).toMatch("const mistake = ;");
  expect((await fetch(await findProgram(port))).status).toBe(200);
  const { version } = await (await fetch(`http://127.0.0.1:${port}/api/server-info`)).json();
  // The copy's VERSION says 99.0.0 by now, so the checkout's number can only come from the former
  // build.
  expect(version).toBe(readFileSync(join(root, "VERSION"), "utf8").trim());
  // The leftovers made above have to be gone, and so has whatever the failed build wrote beside
  // dist.
  expect(readdirSync(copy).filter((name) => name.startsWith("dist"))).toEqual(["dist"]);

  // Its pages still load from there when the next update has come, and somebody starts another one.
  writeFileSync(join(copy, "client/system/app.ts"), `${right}console.log("new");\n`);
  const program = await findProgram(port);
  // The first server has not been ended, and it is the reason named here for staying with the
  // former version.
  expect((await startAsBefore()).said).toMatch(`on port ${port}, runs from the same folder`);
  // The address was read before the second start, so this asks the first server for a file that it
  // had already promised to a page.
  expect((await fetch(program)).status).toBe(200);
});
