import type { CDPSession, Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { AnyMessage } from "../common/messages.ts";
import { type Cable, closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

/**
 * An evening on which devices stall, lose their network and reload, and the server is started again: whatever
 * befalls some of them, the room plays the score as it is written. By hand it gets longer, and each seed brings other troubles:
 * `VELMORA_EVENINGS=20 VELMORA_SEED=5 VELMORA_LONGEST=60 npx vitest run --project roads tests/trouble.test.ts`
 */
const EVENINGS = Number(process.env["VELMORA_EVENINGS"] ?? 1);
const FIRST_SEED = Number(process.env["VELMORA_SEED"] ?? 1);
/** Seconds that a trouble lasts at most. */
const LONGEST = Number(process.env["VELMORA_LONGEST"] ?? 10);
const DEVICES = 4;

afterAll(closeBrowser);

const cue = (x: number, text: string) =>
  `<rect data-velmora="${text}" x="${x}" y="0" width="4" height="50"/>`;
const mark = (x: number, name: string) => `<text id="${name}" x="${x}" y="90">${name}</text>`;

/** The beginning of five minutes, at 100 units a second. */
const SCORE = drawing(
  30_000,
  100,
  [
    cue(300, "pause(dur:2)"),
    mark(500, "rehearsal_A"),
    cue(800, "nav(jump@rehearsal_A, repeats:1)"),
    cue(1000, "speed(1)"),
    cue(1300, "speed(-1, loop:2)"),
    cue(1600, "page(Pseq([p:2, q:2], 1), after:nav(scroll@F))"),
    mark(1800, "F"),
    cue(2000, "pause(dur:1.5)"),
    cue(2300, "speed(2)"),
    cue(2700, "speed(1)"),
  ].join(""),
);
const STORY = [
  "rest at 300",
  "jump to 500",
  "speed -1 at 1300",
  "speed 1 at 1000",
  "speed -1 at 1300",
  "speed 1 at 1000",
  "stop at 1600",
  "jump to 1800",
  "rest at 2000",
  "speed 2 at 2300",
  "speed 1 at 2700",
];

/** After so many events, from this place on, nothing happens for a while: all pages find a new server by then. */
const QUIET = [
  { events: 1, x: 400 },
  { events: 2, x: 600 },
  { events: 6, x: 1060 },
] as const;
const PLACES = [0, 300, 500, 1000, 1300, 1600, 1800, 2000, 2300, 2700, 3000];

interface Device {
  readonly page: Page;
  readonly cable: Cable;
  readonly inspector: CDPSession;
}

const PATIENCE = { timeout: 150_000, interval: 20 };

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** What befalls a device, for as many ms as it is given. */
const TROUBLES: Readonly<Record<string, (device: Device, ms: number) => Promise<unknown>>> = {
  async "is busy"({ inspector }, ms) {
    await inspector.send("Debugger.pause");
    await pause(ms);
    await inspector.send("Debugger.resume");
  },
  async "has its packets held up"({ cable }, ms) {
    cable.hold();
    await pause(ms);
    cable.mend();
  },
  async "loses its network"({ cable }, ms) {
    cable.cut();
    await pause(ms);
    cable.mend();
  },
  async reloads({ page }) {
    // As its performer does where there is no server just now.
    while (!(await page.reload().catch(() => null))) await pause(500);
  },
};

test(
  "the room plays the score as it is written, whatever befalls some of its devices",
  async () => {
    for (let seed = FIRST_SEED; seed < FIRST_SEED + EVENINGS; seed++) {
      const { story, log } = await playEvening(seeded(seed));
      expect.soft(story, `seed ${seed}\n${log.join("\n")}\n`).toEqual(STORY);
    }
  },
  EVENINGS * 180_000,
);

async function playEvening(random: () => number) {
  const stage = await openStage();
  const page = drawing(9, 9, "");
  const files = { "score.svg": SCORE, "pages/p.svg": page, "pages/q.svg": page };
  await writeProject(stage.projectsDir, "evening", files, { duration_minutes: 5 });
  const devices: Device[] = [];
  while (devices.length < DEVICES) devices.push(await openDevice(stage));
  const log: string[] = [];
  const start = performance.now();
  const room = listen(stage.address, (event) => {
    log.push(`${((performance.now() - start) / 1000).toFixed(2)} s, x=${Math.round(room.x())}: ${event}`);
  });
  await devices[0]!.page.click("#toggle-button");
  const isOver = () => room.x() > 2900 || performance.now() - start > 120_000;
  const quiet = QUIET[Math.floor(random() * QUIET.length)]!;
  const isQuiet = () => room.story.length === quiet.events && room.x() > quiet.x && room.x() < quiet.x + 100;
  await Promise.all([
    trouble(devices, random, isOver, room.log),
    vi
      .waitUntil(() => isOver() || isQuiet(), PATIENCE)
      .then(() => {
        room.log("the server is started again");
        return stage.restartServer(500);
      }),
  ]);
  await Promise.all(devices.map(({ page }) => page.waitForFunction(isWithTheRoom)));
  room.close();
  await stage.close();
  return { story: room.story, log };
}

/** On a page: to a frame or two. */
function isWithTheRoom(): boolean {
  const room = Reflect.get(globalThis, "serverClock").transportScoreMs();
  return room !== null && Math.abs(room - Reflect.get(globalThis, "elapsedTime")) < 50;
}

async function openDevice(stage: Stage): Promise<Device> {
  const cable = await stage.layCable();
  const page = await stage.enter("evening", { port: cable.port });
  const inspector = await page.context().newCDPSession(page);
  await inspector.send("Debugger.enable");
  return { page, cable, inspector };
}

async function trouble(
  devices: readonly Device[],
  random: () => number,
  isOver: () => boolean,
  log: (event: string) => void,
): Promise<void> {
  /** In a room in which everybody is away, nobody meets a cue. */
  let awake = devices.length;
  const suffer = async (device: Device, index: number) => {
    while (!isOver()) {
      const [wait, kind, length] = [random() * 6000, random(), random()];
      await pause(500 + wait);
      if (isOver() || awake <= 2) continue;
      const [name, befall] = Object.entries(TROUBLES)[Math.floor(kind * Object.keys(TROUBLES).length)]!;
      const ms = 1000 * (1 + length ** 2 * (LONGEST - 1));
      log(`device ${index} ${name} for ${Math.round(ms)} ms`);
      awake -= 1;
      await befall(device, ms);
      log(`device ${index} is back`);
      // Its connection may take a while to notice.
      await pause(3000);
      awake += 1;
    }
  };
  await Promise.all(devices.map(suffer));
}

/** What the room does, as a neighbour on an undisturbed line hears it. */
function listen(address: string, log: (event: string) => void) {
  const story: string[] = [];
  let rate = 1;
  let isClosed = false;
  let x = 0;
  /** The nearest place at which something happens: a busy machine is late everywhere. */
  const place = (exact: unknown) =>
    PLACES.toSorted((a, b) => Math.abs(a - Number(exact)) - Math.abs(b - Number(exact)))[0];
  /** Until when a server that has just been started is told what this neighbour has heard already. */
  let isToldUntil = 0;
  let socket: WebSocket;
  const note = (event: string) => {
    if (performance.now() > isToldUntil || story.at(-1) !== event) story.push(event);
  };
  const join = () => {
    socket = new WebSocket(address.replace("http", "ws"));
    socket.on("message", hear);
    socket.on("error", () => {});
    socket.on("close", () => {
      isToldUntil = performance.now() + 5000;
      if (!isClosed) setTimeout(join, 100);
    });
  };
  const hear = (data: unknown) => {
    const message = JSON.parse(String(data)) as AnyMessage;
    switch (message.type) {
      case "sync":
        x = message.state?.playheadX ?? x;
        return;
      case "cue_pause":
        note(`rest at ${place(message.playheadX)}`);
        break;
      case "jump":
        // Alone with a new server, a page that reloads goes where it was.
        if (message.source === "restore" && performance.now() < isToldUntil) break;
        note(`jump to ${place(message.playheadX)}`);
        break;
      case "pause":
        note(`stop at ${place(message.playheadX)}`);
        break;
      case "set_speed_multiplier":
        if (message.multiplier !== rate) note(`speed ${message.multiplier} at ${place(x)}`);
        rate = message.multiplier;
        break;
      case "client_list":
      case "anim_pos_sync":
        return;
    }
    log(String(data));
  };
  join();
  return {
    story,
    x: () => x,
    log,
    close() {
      isClosed = true;
      socket.close();
    },
  };
}

/** The same numbers for the same seed. */
function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return state / 2 ** 31;
  };
}
