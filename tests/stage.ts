import { createSocket, type Socket } from "node:dgram";
import { mkdtemp, rm } from "node:fs/promises";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fromBuffer } from "osc-min";
import { type Browser, chromium, type Page } from "playwright-core";
import { type RunningServer, startServer } from "../server/startServer.ts";
import { findChromium } from "../tools/chromium.mjs";

/** A hall for one test: a server, listeners for OSC, and as many performers as it takes. */
export interface Stage {
  readonly address: string;
  readonly projectsDir: string;
  /** What outside software has received, in order. */
  readonly heard: readonly HeardOsc[];
  /** A performer's page, on a device of its own. */
  enter(path: string, size?: { width: number; height: number }): Promise<Page>;
  /** Ends the server and starts one with no memory on the same port. */
  restartServer(pauseMs?: number): Promise<void>;
  close(): Promise<void>;
}

export interface HeardOsc {
  readonly address: string;
  readonly args: readonly unknown[];
  readonly at: number;
}

let browser: Browser | undefined;

export async function openStage(): Promise<Stage> {
  browser ??= await chromium.launch({ executablePath: findChromium() });
  const projectsDir = await mkdtemp(join(tmpdir(), "velmora-stage-"));
  const heard: HeardOsc[] = [];
  const listener = await listenForOsc(heard);
  const out = [{ host: "127.0.0.1", port: (listener.address() as AddressInfo).port }];
  const begin = (port: number) => startServer({ port, projectsDir, osc: { in: 0, out } });
  let server: RunningServer = await begin(0);
  const { port } = server;
  const pages: Page[] = [];
  return {
    address: `http://localhost:${port}/`,
    projectsDir,
    heard,
    async enter(path, size = { width: 1200, height: 700 }) {
      const device = await browser!.newContext({ viewport: size });
      const page = await device.newPage();
      pages.push(page);
      await page.goto(`http://localhost:${port}/${path}`);
      return page;
    },
    async restartServer(pauseMs = 0) {
      await server.close();
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
      server = await begin(port);
    },
    async close() {
      await Promise.all(pages.map((page) => page.context().close()));
      await server.close();
      listener.close();
      await rm(projectsDir, { recursive: true, force: true });
    },
  };
}

/** Once, after the last stage of a file. */
export async function closeBrowser(): Promise<void> {
  await browser?.close();
  browser = undefined;
}

async function listenForOsc(heard: HeardOsc[]): Promise<Socket> {
  const socket = createSocket("udp4");
  socket.on("message", (packet) => {
    const message = fromBuffer(packet);
    if (message.oscType !== "message") return;
    heard.push({
      address: message.address,
      args: message.args.map(({ value }) => value),
      at: performance.now(),
    });
  });
  await new Promise<void>((resolve) => socket.bind(0, "127.0.0.1", resolve));
  return socket;
}
