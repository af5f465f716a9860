import { afterEach, expect, test, vi } from "vitest";
import { openWhenThere } from "./openWhenThere.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("a device that comes after the server is opened once, by any part of its name", () => {
  vi.useFakeTimers();
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "log").mockImplementation(() => {});
  const devices = ["Midi Through"];
  const openPort = vi.fn();
  const onOpen = vi.fn();
  const port = {
    getPortCount: () => devices.length,
    getPortName: (at: number) => `${devices[at]}`,
    openPort,
  };
  openWhenThere(port, "bus 1", onOpen);
  vi.advanceTimersByTime(20_000);
  expect(openPort).not.toHaveBeenCalled();
  devices.push("Studio Bus 1");
  vi.advanceTimersByTime(20_000);
  expect(openPort.mock.calls).toEqual([[1]]);
  expect(onOpen.mock.calls).toEqual([["Studio Bus 1"]]);
  expect(warnings).toHaveBeenCalledTimes(1);
});
