/*
 * Measures how fast a room relays messages, how late it answers clock questions under load, and
 * what memory it keeps. The module plays two roles: on the main thread it exports the measures,
 * and in a worker it plays the one part handed over as worker data. A worker reports a number once
 * its part is ready, and goes on until it is terminated. The three measures run one after another,
 * so that none loads the machine during the next; the last needs neither worker nor socket.
 */
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { isMainThread, parentPort, Worker, workerData } from "node:worker_threads";
import { WebSocket, WebSocketServer } from "ws";
import { writeMessage } from "../common/messages.ts";
import { openRoom } from "../server/room/room.ts";
import { startServer } from "../server/startServer.ts";
import { type Measure, type Measures, percentile } from "./measure.ts";
import { type CountingPage, openCountingPage } from "./room/countingPage.ts";

const PAGES = 30;

/** What runs in a thread of its own, so that one side does not take the other's time. */
type Part =
  | { readonly part: "room"; readonly projectsDir: string }
  | { readonly part: "bare sockets" }
  /** Every page streams; one saves a list of ink each second when there is one. */
  | { readonly part: "crowd"; readonly port: number; readonly inkBytes: number }
  /** One page says 31,000 things a second to the others. */
  | { readonly part: "flood"; readonly port: number };

// Posted only when the part is set up, since the main thread takes this message as leave to begin
// measuring. Servers and intervals keep the worker alive afterwards.
if (!isMainThread) parentPort?.postMessage(await play(workerData));

export const measures: Measures = async () => {
  const projectsDir = mkdtempSync(join(tmpdir(), "velmora-bench-"));
  mkdirSync(join(projectsDir, "Tide"));
  writeFileSync(join(projectsDir, "Tide/score.svg"), "<svg/>");
  try {
    return [await relayRate(projectsDir), ...(await clockAnswers(projectsDir)), await memoryGrowth()];
  } finally {
    rmSync(projectsDir, { recursive: true });
  }
};

/** Answers the port of a server, and 0 for a crowd. */
async function play(role: Part): Promise<number> {
  switch (role.part) {
    case "room":
      return (await startServer({ port: 0, projectsDir: role.projectsDir })).port;
    case "bare sockets":
      return openBareSockets();
    case "crowd":
      return gatherCrowd(role.port, role.inkBytes);
    case "flood":
      return flood(role.port);
  }
}

async function openBareSockets(): Promise<number> {
  const sockets = new WebSocketServer({ port: 0 });
  sockets.on("connection", (from) => {
    from.on("message", (data) => {
      // The least work that relaying can be, which makes it the yardstick. Data arrives as a
      // buffer, which would go out as a binary frame without the option.
      for (const to of sockets.clients) if (to !== from) to.send(data, { binary: false });
    });
  });
  // With port 0 the system picks a free port, which can be read only once the server listens.
  await once(sockets, "listening");
  const address = sockets.address();
  return typeof address === "object" ? (address?.port ?? 0) : 0;
}

async function gatherCrowd(port: number, inkBytes: number): Promise<number> {
  const pages = await Promise.all(Array.from({ length: PAGES }, () => openCountingPage(port)));
  for (const [at, page] of pages.entries()) {
    const stream = () => setInterval(() => page.say(pointer(`Page ${at}`, Math.random())), 1000 / 30);
    // Starts lie about a millisecond apart, so that the thirty pages spread over a frame of 33 ms
    // instead of all speaking at once.
    setTimeout(stream, at);
  }
  // Waits for the first save, so that the whole list is stored before anybody measures.
  if (inkBytes > 0) await drawInk(port, inkBytes);
  return 0;
}

async function flood(port: number): Promise<number> {
  const [page] = await Promise.all(Array.from({ length: PAGES }, () => openCountingPage(port)));
  setInterval(() => {
    // 155 messages every 5 ms make 31,000 a second. The other 29 pages only listen.
    for (let said = 0; said < 155; said++) page?.say(pointer("Flood"));
  }, 5);
  return 0;
}

/** The list is there from earlier; each save brings one new stroke, as while somebody draws. */
async function drawInk(port: number, inkBytes: number): Promise<void> {
  const stroke = { scope: "shared", updatedAt: 1, points: Array.from({ length: 500 }, () => Math.random()) };
  // Measured without the ids, so the body comes out somewhat above inkBytes. A stroke of 10,000
  // characters would give 900 items for 9 MB.
  const count = Math.ceil(inkBytes / JSON.stringify(stroke).length);
  const items = Array.from({ length: count }, (_, at) => ({ id: `stroke-${at}`, ...stroke }));

  async function save(removed?: string[]): Promise<void> {
    const reply = await fetch(`http://127.0.0.1:${port}/api/annotations/Tide`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ version: 1, savedAt: Date.now(), items, removed }),
    });
    if (!reply.ok) throw new Error(`The ink was not saved: ${await reply.text()}`);
  }

  // Without an argument, removed is undefined and JSON leaves the key out; later saves send an
  // empty list. Each save carries all items again, not just the new stroke.
  await save();
  setInterval(() => {
    items.push({ id: `new-${items.length}`, ...stroke });
    // Nobody awaits this, so a failed save becomes an unhandled rejection, which ends the worker
    // and reaches the error listener in start.
    void save([]);
  }, 1000);
}

async function start(role: Part) {
  const worker = new Worker(new URL(import.meta.url), { workerData: role });
  // While this waits, an error in the worker rejects it. The listener below takes over for errors
  // that come later, and throws them so that the run cannot go on with a dead part.
  const [port] = await once(worker, "message");
  worker.on("error", (error) => {
    throw error;
  });
  return { port: Number(port), end: () => worker.terminate() };
}

async function connect(port: number): Promise<WebSocket> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/`);
  await once(socket, "open");
  return socket;
}

function pointer(clientName: string, x = 0.5): string {
  return writeMessage("pointer_position", { x, y: 567.89, clientName, clientColor: "#99c2ff" });
}

async function relayRate(projectsDir: string): Promise<Measure> {
  const room = await start({ part: "room", projectsDir });
  const bare = await start({ part: "bare sockets" });
  const audience = (port: number) => Promise.all(Array.from({ length: PAGES }, () => openCountingPage(port)));
  const [roomPages, barePages] = [await audience(room.port), await audience(bare.port)];
  const rates = { room: [] as number[], bare: [] as number[] };
  // In turns, so that whatever else the machine does meets both.
  for (let round = 0; round < 9; round++) {
    rates.room.push(await messagesPerSecond(room.port, roomPages, round));
    rates.bare.push(await messagesPerSecond(bare.port, barePages, round));
  }
  for (const page of [...roomPages, ...barePages]) page.close();
  await Promise.all([room.end(), bare.end()]);
  const [seen, yardstick] = [percentile(rates.room, 0.5), percentile(rates.bare, 0.5)];
  return {
    what: `relaying one page's messages to ${PAGES} others`,
    seen: `${Math.round(seen)} a second, ${(seen / yardstick).toFixed(2)} of the rate of bare sockets`,
    limit: "0.8",
    holds: seen >= 0.8 * yardstick,
  };
}

async function messagesPerSecond(port: number, pages: CountingPage[], round: number): Promise<number> {
  const count = 3000;
  // A connection of its own, beside the thirty pages, so that each of them is a receiver.
  const sender = await connect(port);
  const last = `last of round ${round}`;
  // Must come before the first send: a counting page ignores what arrives until it has been given
  // a word.
  const heard = Promise.all(pages.map((page) => page.hears(last)));
  const began = performance.now();
  // Counting from 1 sends 2,999 messages, and the marked one below makes 3,000. If the slowest
  // page hears that one after 0.15 s, the rate is 20,000 a second.
  for (let sent = 1; sent < count; sent++) sender.send(pointer("Ada"));
  sender.send(pointer(last));
  await heard;
  const rate = count / ((performance.now() - began) / 1000);
  sender.close();
  return rate;
}

async function clockAnswers(projectsDir: string): Promise<Measure[]> {
  const room = await start({ part: "room", projectsDir });
  // Taken before any load, on the same room, to show beside the loaded figures. It does not enter
  // the verdict.
  const idle = await slowestAnswers(room.port);
  const found: Measure[] = [];
  const { port } = room;
  for (const [disturbed, role, limit] of [
    [`${PAGES} pages stream`, { part: "crowd", port, inkBytes: 0 }, 5],
    [`${PAGES} pages stream and 9 MB of ink are saved`, { part: "crowd", port, inkBytes: 9_000_000 }, 5],
    ["one page floods the room", { part: "flood", port }, 10],
  ] as const) {
    const others = await start(role);
    const slow = await slowestAnswers(port);
    // Ends one disturbance before the next starts, or their loads would add up.
    await others.end();
    found.push({
      what: `clock answers while ${disturbed}`,
      seen: `99 of 100 within ${slow.toFixed(1)} ms (${idle.toFixed(1)} ms when idle)`,
      limit: `${limit} ms`,
      holds: slow < limit,
    });
  }
  await room.end();
  return found;
}

/** Ten minutes of thirty streaming pages, said to a room without sockets. */
async function memoryGrowth(): Promise<Measure> {
  const noCues = { cues: [], revision: 0 };
  const noItems = {
    put: () => true,
    remove() {},
    membersText: async () => Buffer.from('"items":[]'),
    damage: () => undefined,
  };
  const room = openRoom({
    osc: { send() {} },
    midi: { play() {} },
    contributions: {
      annotations: noItems,
      audioObjects: noItems,
      dragPositions: { put: () => true, reset() {}, positions: async () => ({}) },
      notationCues: {
        replace: async () => ({ ...noCues, isTaken: true }),
        list: async () => noCues,
      },
    },
  });
  const line = { isHost: false, device: "", send() {}, flush() {}, isBehind: () => false };
  const pages = Array.from({ length: PAGES }, () => room.join(line));
  // 30 pages, 30 messages a second and 600 seconds make 540,000.
  const count = PAGES * 30 * 600;
  const sayUpTo = async (from: number, to: number) => {
    for (let said = from; said < to; said++) {
      // All pages say the same turn before the next begins: messages 0 to 29 are turn 0, 30 to 59
      // turn 1. Awaiting each keeps unhandled messages from piling up and counting as memory.
      await pages[said % PAGES]?.receive(Buffer.from(anyMessage(Math.floor(said / PAGES))));
    }
  };
  // The first tenth, 54,000 messages or 1,800 turns, brings up all 200 names, so what the room
  // rightly keeps for each name is there before the first reading. Growth is then divided by the
  // other 486,000.
  await sayUpTo(0, count / 10);
  const before = usedMemory();
  await sayUpTo(count / 10, count);
  const growth = (usedMemory() - before) / (count * 0.9);
  room.close();
  return {
    what: `memory kept after ten minutes of ${PAGES} pages that stream`,
    seen: `${growth.toFixed(2)} bytes a message`,
    limit: "1 byte",
    holds: growth < 1,
  };
}

/** What pages say most while they play, with the names that one score has. */
function anyMessage(turn: number): string {
  const uid = `part-${turn % 200}`;
  const t = (turn % 1000) / 1000;
  switch (turn % 8) {
    case 0:
      return writeMessage("pos_sync", { kind: "xy", uid, handleId: "a", x: t, y: t });
    case 1:
      return writeMessage("anim_pos_sync", { positions: { [uid]: { t, timestamp: turn } } });
    case 2:
      // Here turn % 16 is either 2 or 10, so turn 2 pauses part-2 and turn 202 sets it running.
      return writeMessage("arm_sync", { uid, state: turn % 16 > 8 ? "running" : "paused" });
    case 3:
      return writeMessage("cueText", { uid, cueId: uid, selectedIndex: turn % 5 });
    case 4:
      return writeMessage("jump", { playheadX: turn % 5000, elapsedTime: turn });
    case 5:
      return writeMessage("osc_value", { addr: uid, args: [t] });
    case 6:
      return writeMessage("livecode_buffer_update", { content: `fade(${t})`, clientName: uid });
    default:
      return pointer("Ada", t);
  }
}

function usedMemory(): number {
  // The flag gives gc only to contexts made after it, hence the new one. Collecting first leaves
  // out garbage, which would otherwise look like growth.
  setFlagsFromString("--expose-gc");
  runInNewContext("gc")();
  return process.memoryUsage().heapUsed;
}

/**
 * Within how many ms 99 of 100 answers to clock questions come, with a question every 10 ms. The middle of five
 * spells counts: what else the machine does falls into some of them.
 */
async function slowestAnswers(port: number): Promise<number> {
  const page = await connect(port);
  let times: number[] = [];
  page.on("message", (data) => {
    // Read before the text is converted, so that this page's own work is not counted. Checking the
    // start of the text spares it from parsing every relayed message.
    const now = performance.now();
    const text = String(data);
    if (text.startsWith('{"type":"time_pong"')) times.push(now - JSON.parse(text).t0);
  });
  const asking = setInterval(() => page.send(writeMessage("time_ping", { t0: performance.now() })), 10);
  const spells: number[] = [];
  for (let spell = 0; spell < 5; spell++) {
    // A new list for each spell, which the listener fills from here on; 2 seconds bring about 200
    // answers. A late answer counts in the spell in which it arrives.
    times = [];
    await new Promise((done) => setTimeout(done, 2000));
    spells.push(percentile(times, 0.99));
  }
  clearInterval(asking);
  page.close();
  return percentile(spells, 0.5);
}
