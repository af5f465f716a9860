import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { SAID } from "../../limits.ts";
import { openRoomDoor } from "./roomDoor.ts";

test("a page that vanished without a word is out after three pings; the others stay", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const left: string[] = [];
  const receive = vi.fn(async () => {});
  const names = ["vanished", "still receiving a long list", "here"];
  const door = openRoomDoor(server, {
    join({ send }) {
      const name = names.shift() ?? "";
      if (name.includes("long list")) send(Buffer.alloc(2 ** 23, " "));
      return { receive, leave: () => void left.push(name) };
    },
  });
  const { port } = server.address() as AddressInfo;
  const connect = async (options: { autoPong?: boolean }) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/`, options);
    await once(socket, "open");
    return socket;
  };
  await connect({ autoPong: false });
  await connect({ autoPong: false });
  const here = await connect({});

  for (let pings = 1; pings <= 3; pings++) {
    vi.advanceTimersByTime(5000);
    // What a page says after its answer to a ping arrives after that answer.
    if (pings < 3) await once(here, "ping");
    here.send("still here");
    await vi.waitFor(() => expect(receive).toHaveBeenCalledTimes(pings));
  }
  await vi.waitFor(() => expect(left).toEqual(["vanished"]));
  door.close();
  server.close();
  vi.useRealTimers();
});

test("a page that comes back ends its old connection, and what that one still says is not heard", async () => {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const heard: string[] = [];
  let visits = 0;
  const door = openRoomDoor(server, {
    join() {
      const visit = ++visits;
      return {
        receive: async (frame) => void heard.push(`${visit}: ${frame}`),
        leave: () => void heard.push(`${visit} left`),
      };
    },
  });
  const { port } = server.address() as AddressInfo;
  const connect = async (page: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/?page=${page}`);
    await once(socket, "open");
    return socket;
  };
  const [old, other] = [await connect("tablet"), await connect("laptop")];
  const ended = once(old, "close");
  const back = await connect("tablet");
  old.send("late");
  await ended;
  other.send("here");
  await vi.waitFor(() => expect(heard).toContain("2: here"));
  back.send("back");
  await vi.waitFor(() => expect(heard).toEqual(["1 left", "2: here", "3: back"]));
  door.close();
  server.close();
});

test("a page that floods the room lets the others speak in between, and is heard to the end, in order", async () => {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const heard: string[] = [];
  const pages: WebSocket[] = [];
  let begun = false;
  const door = openRoomDoor(server, {
    join: () => ({
      async receive(frame) {
        if (!begun) pages[1]?.send("a word");
        begun = true;
        heard.push(String(frame));
        // So long takes a message that goes out to a full room.
        for (const began = performance.now(); performance.now() - began < 0.1; );
      },
      leave: () => void heard.push("left"),
    }),
  });
  const { port } = server.address() as AddressInfo;
  for (let page = 0; page < 2; page++) {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/`);
    await once(socket, "open");
    pages.push(socket);
  }
  const flood = Array.from({ length: 5000 }, (_, at) => String(at));
  for (const message of flood) pages[0]?.send(message);
  pages[0]?.close();
  await vi.waitFor(() => expect(heard).toContain("left"), 10_000);
  expect(heard.indexOf("a word")).toBeLessThan(1000);
  expect(heard.filter((message) => message !== "a word")).toEqual([...flood, "left"]);
  door.close();
  server.close();
});

test("a page that says more than the others can take in is heard slowly, and told so", async () => {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  let heard = 0;
  const holdUp = vi.fn();
  const door = openRoomDoor(server, {
    join: () => ({
      async receive({ length }) {
        heard += length;
      },
      holdUp,
      leave() {},
    }),
  });
  const { port } = server.address() as AddressInfo;
  const page = new WebSocket(`ws://127.0.0.1:${port}/`);
  await once(page, "open");
  const most = SAID.atOnce + SAID.perSecond;
  for (let said = 0; said < 3 * most; said += 60_000) page.send(" ".repeat(60_000));
  await vi.waitFor(() => expect(holdUp).toHaveBeenCalled());
  expect(heard).toBeGreaterThan(SAID.atOnce / 2);
  await setTimeout(300);
  expect(heard).toBeLessThan(most);
  page.terminate();
  door.close();
  server.close();
});

test("a page that reads nothing of what it is sent is let go; one that has much to read is not", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const list = Buffer.alloc(2 ** 21, " ");
  const left: string[] = [];
  const names = ["deaf", "reading"];
  const door = openRoomDoor(server, {
    join({ send }) {
      const name = names.shift() ?? "";
      return { receive: async () => send(list), leave: () => void left.push(name) };
    },
  });
  const { port } = server.address() as AddressInfo;
  const pages: WebSocket[] = [];
  for (let page = 0; page < 2; page++) {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/`);
    await once(socket, "open");
    pages.push(socket);
  }
  const [deaf, reading] = pages;
  deaf?.pause();
  let heard = 0;
  reading?.on("message", () => heard++);
  for (let asked = 0; asked < 30; asked++) {
    deaf?.send("list");
    reading?.send("list");
    await vi.waitFor(() => expect(heard).toBe(asked + 1), { timeout: 10_000, interval: 1 });
  }
  await vi.waitFor(() => expect(left).toEqual(["deaf"]));
  door.close();
  server.close();
  vi.restoreAllMocks();
});
