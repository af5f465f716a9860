/*
 * Plays a server to the page's connection and checks at which moments it tries to connect, and
 * what it tells about itself when it does. Each `WebSocket` the page opens is a `Line` that notes
 * its address and its time, and the test answers, speaks or breaks off on the latest one. Time is
 * faked and starts at 0, so the moments are exact. The connection itself outlives each test, which
 * is why the setup first brings it back to a known state.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  beginAnew,
  comesFromOutside,
  connectWebSocket,
  isConnected,
  onMessage,
  registerOwnProject,
  send,
  setSocketEnabled,
} from "./room.ts";

/** A line on which a test plays the server. */
class Line {
  /**
   * `isOpen` compares with `WebSocket.OPEN`, and this class stands in for that global: without the
   * constant no line would ever count as open.
   */
  static readonly OPEN = 1;
  readyState = 0;
  onopen: (() => void) | null = null;
  onmessage: ((event: { data: string }) => void) | null = null;
  onclose: ((event: { code: number }) => void) | null = null;
  readonly introduction: URLSearchParams;
  constructor(address: string) {
    this.introduction = new URL(address).searchParams;
    lines.push(this);
    attempts.push(performance.now());
  }
  send() {}
  /**
   * Tells nobody, as the page takes off its handlers before it closes a line; an end from the
   * server's side is `breakOff`.
   */
  close() {
    this.readyState = 3;
  }
  answer() {
    this.readyState = 1;
    this.onopen?.();
  }
  say(type: string, fields: object = { project: "p", items: [] }) {
    this.onmessage?.({ data: JSON.stringify({ type, ...fields }) });
  }
  breakOff() {
    this.readyState = 3;
    this.onclose?.({ code: 1006 });
  }
}

let lines: Line[] = [];
/** When the page has tried to connect, in ms. */
let attempts: number[] = [];
const line = () => lines.at(-1)!;
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(async () => {
  vi.useFakeTimers({ now: 0, toFake: ["setTimeout", "clearTimeout", "performance"] });
  vi.stubGlobal("WebSocket", Line);
  // The address must be told: a failed request would set the patience back, and the waits would
  // not grow.
  vi.stubGlobal("fetch", async () => ({ json: async () => ({ websocketPort: 1 }) }));
  // Answered, the page has its first patience again.
  setSocketEnabled(true);
  await pass(0);
  line().answer();
  setSocketEnabled(false);
  lines = [];
  attempts = [];
  setSocketEnabled(true);
  await pass(0);
});

afterEach(() => {
  // Leaving comes first, so that a waiting timer is cleared on the fake clock that made it.
  setSocketEnabled(false);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const TROUBLES: Readonly<Record<string, { befalls: () => unknown; triesAt: number[] }>> = {
  "waits longer each time for a server that does not answer": {
    // The patience doubles from 2000 to 4000 to 8000 ms, which puts the tries at 2000, 6000 and 14
    // 000.
    befalls: () => pass(14_000),
    triesAt: [0, 2000, 6000, 14_000],
  },
  "is patient again once it was answered": {
    async befalls() {
      // The second line has 4000 ms, but is answered. Silence ends it 5000 ms later, at 7000, and
      // the third gets 2000 ms again.
      await pass(2000);
      line().answer();
      await pass(7000);
    },
    triesAt: [0, 2000, 7000, 9000],
  },
  "tries again a while after the server has gone": {
    async befalls() {
      line().answer();
      line().breakOff();
      await pass(2000);
      line().breakOff();
      await pass(2000);
    },
    triesAt: [0, 2000, 4000],
  },
  "gives up a line on which nothing has come for long": {
    async befalls() {
      line().answer();
      await pass(4000);
      line().say("has_leader");
      await pass(5000);
    },
    triesAt: [0, 9000],
  },
  "lets a long list take its time": {
    async befalls() {
      line().answer();
      send("annotation_list_request", { project: "p" });
      await pass(59_000);
      // The list is taken off the count before the next wait is chosen, so 5000 ms follow 59 000,
      // not another 60 000.
      line().say("annotation_list_response");
      await pass(5000);
    },
    triesAt: [0, 64_000],
  },
  "tries at once when the network is back": {
    async befalls() {
      line().answer();
      await pass(1000);
      dispatchEvent(new Event("online"));
      await pass(0);
      line().breakOff();
      await pass(500);
      dispatchEvent(new Event("online"));
      // The break at 1000 had set a retry for 3000, which the attempt at 1500 must clear. The time
      // stops at 3499, just before that attempt is given up.
      await pass(1999);
    },
    triesAt: [0, 1000, 1500],
  },
  "keeps the line that it has": {
    async befalls() {
      line().answer();
      await connectWebSocket();
    },
    triesAt: [0],
  },
  "stays outside when its performer has left": {
    async befalls() {
      line().answer();
      setSocketEnabled(false);
      dispatchEvent(new Event("online"));
      await connectWebSocket();
      await pass(60_000);
    },
    triesAt: [0],
  },
  "stays outside when its performer leaves as it hears something, or asks for the way": {
    async befalls() {
      line().answer();
      const forget = onMessage("has_leader", () => setSocketEnabled(false));
      // The listener leaves while the message is still being handled; the wait for silence must
      // not start again after it.
      line().say("has_leader");
      forget();
      setSocketEnabled(true);
      // Leaves before the address has come, so no socket may be opened when it does.
      setSocketEnabled(false);
      await pass(60_000);
    },
    triesAt: [0],
  },
};

test.each(Object.entries(TROUBLES))("the page %s", async (_, { befalls, triesAt }) => {
  await befalls();
  expect(attempts).toEqual(triesAt);
});

test("who comes back has returned until the next line, and hears on one line alone", async () => {
  const first = line();
  first.answer();
  setSocketEnabled(false);
  setSocketEnabled(true);
  await pass(0);
  expect([lines.length, isConnected(), first.onmessage]).toEqual([2, false, null]);
  line().answer();
  expect([isConnected(), comesFromOutside()]).toEqual([true, true]);
  // A break ends the return: the line after it is an ordinary reconnection.
  line().breakOff();
  await pass(2000);
  line().answer();
  expect([isConnected(), comesFromOutside()]).toEqual([true, false]);
});

test("who is cut off says how long they have heard the room, unless their score was opened anew since", async () => {
  const own = { name: "p", isLoaded: true };
  registerOwnProject(() => own);
  // Hears one sync, loses the line and reads what the address of the next one says, 2000 ms later.
  const heardOnNextLine = async (at: number) => {
    line().answer();
    line().say("sync", { at, state: { project: "p" } });
    line().breakOff();
    await pass(2000);
    return line().introduction.get("heard");
  };
  await heardOnNextLine(1);
  expect(await heardOnNextLine(2)).toBe("2");
  own.isLoaded = false;
  beginAnew();
  // The sync at 3 does not count while the score is not loaded, so the address has no `heard` at
  // all.
  expect(await heardOnNextLine(3)).toBeNull();
  own.isLoaded = true;
  expect(await heardOnNextLine(4)).toBe("4");
});
