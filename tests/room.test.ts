import { createSocket } from "node:dgram";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fromBuffer, toBuffer } from "osc-min";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type ClientOptions, WebSocket } from "ws";
import type { AnyMessage, MessageType } from "../common/messages.ts";
import { type RunningServer, startServer } from "../server/startServer.ts";

/** Stands for the sound software beside the server. */
const software = createSocket("udp4");
const packets: unknown[] = [];
let folder: string;
let server: RunningServer;
let oscIn: number;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "velmora-room-"));
  mkdirSync(join(folder, "Tide"));
  software.on("message", (packet) => packets.push(fromBuffer(packet)));
  software.bind(0, "127.0.0.1");
  const free = createSocket("udp4").bind(0);
  await Promise.all([once(software, "listening"), once(free, "listening")]);
  oscIn = free.address().port;
  free.close();
  server = await startServer({
    port: 0,
    publicDir: folder,
    projectsDir: folder,
    demosDir: folder,
    osc: { in: oscIn, out: [{ host: "localhost", port: software.address().port }] },
  });
});

afterAll(async () => {
  await server.close();
  software.close();
  rmSync(folder, { recursive: true });
});

async function connect(options: ClientOptions = {}) {
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}/`, options);
  const heard: AnyMessage[] = [];
  socket.on("message", (data) => heard.push(JSON.parse(String(data))));
  await once(socket, "open");
  return {
    socket,
    heard,
    say: (type: MessageType, fields: object) => socket.send(JSON.stringify({ type, ...fields })),
    hears: (message: object) =>
      vi.waitFor(() => expect(heard).toContainEqual(expect.objectContaining(message))),
  };
}

test("two pages follow one transport, and outside software hears each cue once", async () => {
  const [ada, ben] = [await connect(), await connect()];
  expect(ada.heard.map(({ type }) => type).slice(0, 2)).toEqual(["welcome", "sync"]);
  for (const page of [ada, ben]) {
    page.say("score_meta", { project: "Tide", scoreWidth: 1000, renderedWidth: 10, duration: 100_000 });
  }
  ada.say("play", { playheadX: 100, elapsedTime: 10_000, speed: 1 });
  await ben.hears({ type: "sync", state: expect.objectContaining({ isPlaying: true, project: "Tide" }) });

  for (const page of [ada, ben]) page.say("osc_value", { addr: "bell", args: [0.5, "soft"] });
  ben.say("osc_value", { addr: "/ben/only", args: [1], own: true });
  await vi.waitFor(() => expect(packets).toHaveLength(2));
  expect(packets).toMatchObject([
    { address: "/velmora/bell", args: [{ type: "float", value: 0.5 }, { value: "soft" }] },
    { address: "/ben/only" },
  ]);

  const fader = { address: "/fader", args: [0.25, "left", true, Buffer.from("left out")] };
  const bundle = toBuffer({ timetag: new Date(), elements: [fader] });
  software.send(bundle, oscIn, "127.0.0.1");
  await ada.hears({ type: "osc_in", address: "/fader", args: [0.25, "left", true] });
  ada.socket.close();
  ben.socket.close();
});
