import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test, vi } from "vitest";
import { startServer } from "./startServer.ts";

test("two servers live side by side and end when closed", async () => {
  const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));
  const options = {
    port: 0,
    publicDir: folder("../public"),
    projectsDir: folder("../none"),
    demosDir: folder("../scores"),
  };
  const [one, two] = await Promise.all([startServer(options), startServer(options)]);
  expect(one.port).not.toBe(two.port);
  const icon = await fetch(`http://127.0.0.1:${two.port}/favicon.svg`);
  expect(icon.headers.get("content-type")).toMatch("image/svg+xml");
  await Promise.all([one.close(), two.close()]);
  await expect(fetch(`http://127.0.0.1:${one.port}/favicon.svg`)).rejects.toThrow();
});

test("what a killed server left is swept away, but not what another one is writing", async () => {
  const root = mkdtempSync(join(tmpdir(), "velmora-swept-"));
  const yesterday = new Date(Date.now() - 25 * 60 * 60 * 1000);
  for (const folder of ["", "Tide/pages", "Tide/audio/.backup"]) {
    const [left, fresh] = ["000000000000", "ffffffffffff"].map((id) =>
      join(root, folder, `.velmora-${id}.tmp`),
    );
    mkdirSync(join(left!, "half a project"), { recursive: true });
    mkdirSync(fresh!);
    utimesSync(left!, yesterday, yesterday);
  }
  writeFileSync(join(root, "Tide/score.svg"), "<svg/>");
  const server = await startServer({ port: 0, projectsDir: root, demosDir: root, publicDir: root });
  const hidden = () =>
    readdirSync(root, { recursive: true, encoding: "utf8" }).filter((path) => path.includes(".velmora-"));
  await vi.waitFor(() => expect(hidden().filter((path) => path.includes("0000"))).toEqual([]));
  expect(hidden()).toHaveLength(3);
  await server.close();
  rmSync(root, { recursive: true });
});
