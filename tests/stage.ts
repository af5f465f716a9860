import { createSocket, type Socket } from "node:dgram";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { type AddressInfo, connect, createServer, type Socket as TcpSocket } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { fromBuffer } from "osc-min";
import { type Browser, chromium, devices, type Page } from "playwright-core";
import { portForTests } from "../server/portForTests.ts";
import { type RunningServer, startServer } from "../server/startServer.ts";
import { findChromium } from "../tools/chromium.mjs";

/** A hall for one test: a server, listeners for OSC, and as many performers as it takes. */
export interface Stage {
  readonly address: string;
  readonly projectsDir: string;
  /** The port on which the server hears outside software. */
  readonly oscIn: number;
  /** What outside software has received, in order. */
  readonly heard: readonly HeardOsc[];
  /** Opens an address of the server on a device of its own. */
  open(path: string, device?: Device): Promise<Page>;
  /** The same for a performer's page: until it shows the project, and can play it. */
  enter(project: string, device?: Device): Promise<Page>;
  /** A way to the server that can be cut: what is on it then goes nowhere, and nobody is told. */
  layCable(): Promise<Cable>;
  /** Ends the server and starts one with no memory on the same port. */
  restartServer(pauseMs?: number): Promise<void>;
  close(): Promise<void>;
}

export interface Device {
  readonly width?: number;
  readonly height?: number;
  /** That of a cable. */
  readonly port?: number | undefined;
  readonly isPhone?: boolean;
  readonly isElsewhere?: boolean;
}

export interface Cable {
  readonly port: number;
  cut(): void;
  /** As a network that loses its packets for a while: all that is on it comes once it is mended. */
  hold(): void;
  mend(): void;
}

export interface HeardOsc {
  readonly address: string;
  readonly args: readonly unknown[];
  readonly at: number;
}

/** To be awaited of a page that was opened otherwise than by `enter`, or reloaded. */
export const isReady = (page: Page): Promise<unknown> =>
  page.waitForFunction("window.socket?.readyState === 1 && window._projectLoaded");

/** Presses Play or Pause later than at once after the others: whoever does it with them means the same. */
export async function pressInTurn(press: () => Promise<unknown>): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 600));
  await press();
}

/**
 * So far apart, in ms, two pages still sound and look as one. A machine that does other things as well keeps them there;
 * how exactly they go together on a calm one is measured by `npm run bench`.
 */
export const AS_ONE_MS = 30;

/** A project with these drawings, by their paths in its folder. */
export async function writeProject(
  projectsDir: string,
  name: string,
  drawings: Readonly<Record<string, string>>,
  preferences: object = {},
): Promise<void> {
  const files = { ...drawings, "preferences.json": JSON.stringify(preferences) };
  for (const [path, text] of Object.entries(files)) {
    const file = join(projectsDir, name, path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, text);
  }
}

/** A drawing of this size, in px. */
export function drawing(width: number, height: number, content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${content}</svg>`;
}

/** One note every half second, each with a pitch of its own; `notes` is their count. */
export async function writeTicking(projectsDir: string, notes: number, preferences = {}): Promise<void> {
  const drawn = Array.from({ length: notes }, (_, index) => {
    const x = (index + 1) * 100;
    return `<circle data-velmora="osc(addr:tick, pitch:midi(${index + 1}))" cx="${x + 5}" cy="100" r="5"/>`;
  });
  const score = drawing(notes * 100 + 100, 200, drawn.join(""));
  await writeProject(
    projectsDir,
    "ticking",
    { "score.svg": score },
    { duration_minutes: (notes + 1) / 2 / 60, ...preferences },
  );
}

let browser: Browser | undefined;

/** The server as other devices reach it. To a browser, only its own machine is safe without https. */
const HALL = "hall.test";

/** `microphone` is a WAV file that all devices hear, from the first stage of a test file on. */
export async function openStage({ microphone }: { microphone?: string } = {}): Promise<Stage> {
  browser ??= await chromium.launch({
    executablePath: findChromium(),
    args: [
      `--host-resolver-rules=MAP ${HALL} 127.0.0.1`,
      ...(microphone
        ? [
            "--use-fake-device-for-media-stream",
            "--use-fake-ui-for-media-stream",
            `--use-file-for-fake-audio-capture=${microphone}`,
          ]
        : []),
    ],
  });
  const projectsDir = await mkdtemp(join(tmpdir(), "velmora-stage-"));
  const heard: HeardOsc[] = [];
  const listener = await listenForOsc(heard);
  const out = [{ host: "127.0.0.1", port: (listener.address() as AddressInfo).port }];
  const port = await portForTests();
  const begin = () =>
    startServer({ port, address: new URL(`http://${HALL}`), projectsDir, osc: { in: port, out } });
  let server: RunningServer = await begin();
  const pages: Page[] = [];
  const closeCables: (() => void)[] = [];
  const stage: Stage = {
    address: `http://localhost:${port}/`,
    projectsDir,
    oscIn: port,
    heard,
    async open(
      path,
      { width = 1200, height = 700, port: door = port, isPhone = false, isElsewhere = false } = {},
    ) {
      const viewport = { width, height };
      const device = await browser!.newContext({ ...(isPhone && devices["Pixel 7"]), viewport });
      const page = await device.newPage();
      pages.push(page);
      await page.goto(`http://${isElsewhere ? HALL : "localhost"}:${door}/${path}`);
      return page;
    },
    async enter(project, device) {
      const page = await stage.open(`?project=${project}`, device);
      await isReady(page);
      return page;
    },
    async layCable() {
      const cable = await openCable(port);
      closeCables.push(cable.close);
      return cable;
    },
    async restartServer(pauseMs = 0) {
      await server.close();
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
      server = await begin();
    },
    async close() {
      await Promise.all(pages.map((page) => page.context().close()));
      for (const close of closeCables) close();
      await server.close();
      listener.close();
      await rm(projectsDir, { recursive: true, force: true });
    },
  };
  return stage;
}

/** Once, after the last stage of a file. */
export async function closeBrowser(): Promise<void> {
  await browser?.close();
  browser = undefined;
}

async function openCable(serverPort: number): Promise<Cable & { close(): void }> {
  let whole = true;
  let held: (() => void)[] | null = null;
  const ends = new Set<TcpSocket>();
  const carry = (deliver: () => void) => {
    if (held) held.push(deliver);
    else if (whole) deliver();
  };
  const cable = createServer((near) => {
    const far = connect(serverPort, "localhost");
    for (const [from, to] of [
      [near, far],
      [far, near],
    ] as const) {
      ends.add(from);
      // Whoever speaks to an end that has gone meanwhile learns of it, as on any network.
      from.on("data", (bytes) => carry(() => (to.destroyed ? from.destroy() : to.write(bytes))));
      from.on("error", () => to.destroy());
      from.on("close", () => carry(() => to.destroy()));
    }
  });
  await new Promise<void>((resolve) => cable.listen(0, resolve));
  return {
    port: (cable.address() as AddressInfo).port,
    cut: () => {
      whole = false;
    },
    hold: () => {
      held ??= [];
    },
    mend: () => {
      whole = true;
      const late = held ?? [];
      held = null;
      for (const deliver of late) deliver();
    },
    close() {
      for (const end of ends) end.destroy();
      cable.close();
    },
  };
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
