/*
 * Runs a real browser through chromiumPlatform against a small local server that notes which
 * addresses it is asked for. The page at /host opens a second window, and the script in that
 * window reports back by fetching a path. The list of asked paths is thus the only evidence of
 * what the second window could reach.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { chromiumPlatform } from "../shell/chromium/chromiumPlatform.ts";
import { ensureChromium } from "../tools/chromium.mjs";

test.skipIf(process.platform === "win32")(
  "the console opens a score in a window of the shell, though browsers take the two for different sites",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "velmora-windows-"));
    const program = join(folder, "browser");
    const flags = "--headless=new --disable-popup-blocking";
    // The flags go in here because the platform starts the program with arguments of its own,
    // which "$@" passes on.
    writeFileSync(program, `#!/bin/sh\nexec "${ensureChromium()}" ${flags} "$@"\n`, { mode: 0o755 });
    const asked: string[] = [];
    // The handler reads port, which is declared further down; that works because no request can
    // come before the server listens.
    const server = createServer(({ url = "" }, reply) => {
      asked.push(url);
      const script =
        url === "/host"
          ? `open("http://localhost:${port}/", "", "noopener")`
          : 'fetch("/" + typeof velmoraPrompt).then(close)';
      reply.setHeader("content-type", "text/html").end(`<script>${script}</script>`);
    });
    await new Promise<void>((resolve) => server.listen(0, resolve));
    const { port } = server.address() as AddressInfo;

    const platform = chromiumPlatform(program, join(folder, "profile"));
    platform.trustOrigin(`http://localhost:${port}`);
    platform.onOpenRequest(() => true);
    const window = await platform.openWindow({
      page: { address: `http://127.0.0.1:${port}/host` },
      width: 700,
      height: 690,
    });
    // The second window asks for "/" and the type of velmoraPrompt, so this path appears only if
    // it has that function; otherwise it would ask for "/undefined".
    await vi.waitFor(() => expect(asked).toContain("/function"), 20_000);
    window.close();
    server.closeAllConnections();
    server.close();
    // The browser ends with its last window.
    await vi.waitFor(() => rmSync(folder, { recursive: true, force: true }), 10_000);
  },
);
