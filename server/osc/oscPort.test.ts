/*
 * Drives a real OSC port over loopback UDP: sockets in the same process send packets, and a
 * callback records what comes through. Since delivery is asynchronous, the tests wait for an
 * expected result before they check that nothing more was heard or logged. Both ports and sockets
 * are closed at the end.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { setTimeout } from "node:timers/promises";
import { toBuffer } from "osc-min";
import { expect, test, vi } from "vitest";
import { portForTests } from "../portForTests.ts";
import { openOsc } from "./oscPort.ts";

test("a port that is taken leaves the old one open, and nonsense is told of once", async () => {
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  const hear = vi.fn();
  const osc = openOsc(hear);
  const software = createSocket("udp4").bind(0);
  await once(software, "listening");
  await osc.listen(0);
  // The software's socket holds this port, so binding fails before the open input is replaced; the
  // packets below still arrive on the old port.
  await expect(osc.listen(software.address().port)).rejects.toThrow("EADDRINUSE");

  const port = osc.listeningPort() ?? 0;
  for (const packet of ["no OSC", "/half", ""]) software.send(Buffer.from(packet), port, "127.0.0.1");
  // These are valid OSC, so they cause no warning, but one value that is not finite drops the
  // whole message, including the 1 beside it.
  for (const value of [Number.NaN, Number.POSITIVE_INFINITY])
    software.send(toBuffer({ address: "/go", args: [1, { type: "float", value }] }), port, "127.0.0.1");
  // Sent last, so that once it is heard, the packets before it have had their turn and the counts
  // below mean something.
  software.send(toBuffer({ address: "/go", args: [1] }), port, "127.0.0.1");
  await vi.waitFor(() => expect(hear).toHaveBeenCalledWith({ address: "/go", args: [1] }, "127.0.0.1"));
  expect(hear).toHaveBeenCalledTimes(1);
  expect(warnings).toHaveBeenCalledTimes(1);
  osc.close();
  software.close();
});

test("a port that another program had at the start is heard once that has ended", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const port = await portForTests();
  const other = createSocket("udp4").bind(port);
  await once(other, "listening");
  const osc = openOsc(() => {});
  // Resolves although the port is taken: the failure is logged and a timer goes on trying.
  await osc.listenWhenFree(port);
  expect(osc.listeningPort()).toBeNull();
  other.close();
  // Tries are 2000 ms apart, so 5000 ms leaves room for two.
  await vi.waitFor(() => expect(osc.listeningPort()).toBe(port), 5000);
  osc.close();
});

test("software that sends more than pages can take in is heard in part, and named once", async () => {
  const warnings = vi
    .spyOn(console, "warn")
    .mockReset()
    .mockImplementation(() => {});
  const hear = vi.fn();
  const osc = openOsc(hear);
  await osc.listen(0);
  const software = createSocket("udp4");
  // At 16 bytes an element plus a header of 16, a bundle takes 32,016 bytes and still fits in one
  // datagram.
  const elements = Array.from({ length: 2000 }, () => ({ address: "/go", args: [1] }));
  const send = (packet: Parameters<typeof toBuffer>[0]) =>
    software.send(toBuffer(packet), osc.listeningPort() ?? 0, "127.0.0.1");
  for (let knob = 0; knob < 100; knob++) send({ address: `/knob/${knob}`, args: [0.5] });
  await vi.waitFor(() => expect(hear).toHaveBeenCalledTimes(100));
  for (let bundle = 0; bundle < 30; bundle++) {
    send({ timetag: new Date(), elements });
    // Sender and receiver share one event loop; the pause lets the port read between bundles.
    await setTimeout(5);
  }
  await vi.waitFor(() => expect(warnings).toHaveBeenCalledTimes(1));
  // The bundles hold 30 × 2000 = 60,000 messages, so less than half may get through.
  expect(hear.mock.calls.length).toBeLessThan(30_000);
  osc.close();
  software.close();
});

test("a bundle that is sent ahead waits for its time, unless its clock is far off, and long integers count", async () => {
  const heard: [string, number][] = [];
  const osc = openOsc(({ args }) => heard.push([args.join(), Date.now()]));
  await osc.listen(0);
  const software = createSocket("udp4");
  const begun = Date.now();
  // 400 ms ahead waits on a timer, 0 is due at once, and an hour exceeds the 5000 ms limit and is
  // heard at once. Hence the order 0, 3600000, 400.
  for (const ahead of [400, 0, 3_600_000]) {
    const args = [{ type: "bigint", value: BigInt(ahead) } as const];
    const packet = toBuffer({ timetag: new Date(begun + ahead), elements: [{ address: "/go", args }] });
    software.send(packet, osc.listeningPort() ?? 0, "127.0.0.1");
  }
  await vi.waitFor(() => expect(heard.map(([text]) => text)).toEqual(["0", "3600000", "400"]));
  expect(heard[2]![1] - begun).toBeGreaterThan(395);
  osc.close();
  software.close();
});
