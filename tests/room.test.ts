/*
 * Talks to a running server over bare WebSockets and OSC packets, without a browser. connect gives
 * each test its own clients, while the server, the UDP socket and the list of packets are shared
 * by the whole file. The first test counts packets from the beginning, so no test that sends cues
 * may run before it.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fromBuffer, toBuffer } from "osc-min";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type ClientOptions, WebSocket } from "ws";
import type { AnyMessage, MessageType } from "../common/messages.ts";
import { portForTests } from "../server/portForTests.ts";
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
  writeFileSync(join(folder, "Tide/score.svg"), "<svg/>");
  software.on("message", (packet) => packets.push(fromBuffer(packet)));
  // Port 0 lets the system choose, and the choice is known once the socket listens. The server
  // needs it for its OSC output, so it starts after this.
  software.bind(0, "127.0.0.1");
  await once(software, "listening");
  oscIn = await portForTests();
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
  // Attached before the socket is open, so that the greeting of the server is not missed.
  socket.on("message", (data) => heard.push(JSON.parse(String(data))));
  await once(socket, "open");
  return {
    socket,
    heard,
    say: (type: MessageType, fields: object) => socket.send(JSON.stringify({ type, ...fields })),
    // Searches all that was heard since connecting, so a message that came earlier counts too, and
    // fields beyond those given do not matter.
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

  // Both pages meet the same cue, and one packet leaves, with /velmora/ put before the bare name.
  // The cue marked as own comes from a single page and goes out under the address as given.
  for (const page of [ada, ben]) page.say("osc_value", { addr: "bell", args: [0.5, "soft"] });
  ben.say("osc_value", { addr: "/ben/only", args: [1], own: true });
  await vi.waitFor(() => expect(packets).toHaveLength(2));
  expect(packets).toMatchObject([
    { address: "/velmora/bell", args: [{ type: "float", value: 0.5 }, { value: "soft" }] },
    { address: "/ben/only" },
  ]);

  // The server takes the message out of its bundle and passes on numbers, text and the boolean;
  // the binary argument is dropped.
  const fader = { address: "/fader", args: [0.25, "left", true, Buffer.from("left out")] };
  const bundle = toBuffer({ timetag: new Date(), elements: [fader] });
  software.send(bundle, oscIn, "127.0.0.1");
  await ada.hears({ type: "osc_in", address: "/fader", args: [0.25, "left", true] });
  ada.socket.close();
  ben.socket.close();
});

test("an unfriendly guest loses its own words at most", async () => {
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  const ada = await connect();
  ada.say("score_meta", { project: "Tide", scoreWidth: 1000, duration: 100_000 });
  const guest = await connect();
  // Among these are cut-off JSON, a number that parses to Infinity, names that mean something to
  // JavaScript objects, and project names that lead out of the folder. The repeated unknown type
  // must give one warning, not two.
  for (const frame of [
    '{"type":"play","playheadX"',
    "[]",
    '{"type":"jump","playheadX":1e999}',
    '{"type":"arm_sync","uid":"__proto__","state":"running"}',
    '{"type":"anim_pos_sync","positions":{"__proto__":{"t":0.5}}}',
    '{"type":"score_meta","project":"../../etc","scoreWidth":5,"duration":5}',
    '{"type":"annotation_add","project":"..","item":{"id":"x"}}',
    '{"type":"osc_value","addr":"\\u0000","args":["\\u0000",{"toString":1}],"own":true}',
    '{"type":"midi_note","ch":99,"note":1,"vel":1,"gate":1}',
    '{"type":"client_list","clients":[]}',
    '{"type":"no such type"}',
    '{"type":"no such type"}',
  ]) {
    guest.socket.send(frame);
  }
  // Browsers leave the room over a text that is none.
  const chat = { type: "livecode_chat", text: "\xff", clientName: "guest" };
  guest.socket.send(Buffer.from(JSON.stringify(chat), "latin1"));
  // Frames of one socket arrive in order, so an answer shows that the guest is still connected
  // after all of the above.
  guest.say("time_ping", { t0: 1 });
  await guest.hears({ type: "time_pong", t0: 1 });
  expect(warnings.mock.calls.filter(([line]) => String(line).includes("no such type"))).toHaveLength(1);
  expect(errors).not.toHaveBeenCalled();

  // Listens before the 17 MiB text is sent, as the server answers that by ending the connection.
  const closed = once(guest.socket, "close");
  guest.socket.send(`{"type":"livecode_chat","text":"${"x".repeat(17 * 2 ** 20)}"}`);
  await closed;
  await expect(connect({ origin: "http://elsewhere.example" })).rejects.toThrow("403");
  ada.say("time_ping", { t0: 2 });
  await ada.hears({ type: "time_pong", t0: 2 });
  // JSON writes Infinity as null, so a number here also shows that the jump to 1e999 did not get
  // into the state.
  const { state } = ada.heard.findLast((message) => message.type === "sync") ?? {};
  expect(state).toMatchObject({ project: "Tide", scoreWidth: 1000, playheadX: expect.any(Number) });
  ada.socket.close();
  vi.restoreAllMocks();
});
