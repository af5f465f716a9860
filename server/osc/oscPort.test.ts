import { createSocket } from "node:dgram";
import { once } from "node:events";
import { toBuffer } from "osc-min";
import { expect, test, vi } from "vitest";
import { openOsc } from "./oscPort.ts";

test("a port that is taken leaves the old one open, and nonsense is told of once", async () => {
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  const hear = vi.fn();
  const osc = openOsc(hear);
  const software = createSocket("udp4").bind(0);
  await once(software, "listening");
  await osc.listen(0);
  await expect(osc.listen(software.address().port)).rejects.toThrow("EADDRINUSE");

  const port = osc.listeningPort() ?? 0;
  for (const packet of ["no OSC", "/half", ""]) software.send(Buffer.from(packet), port, "127.0.0.1");
  for (const value of [Number.NaN, Number.POSITIVE_INFINITY])
    software.send(toBuffer({ address: "/go", args: [1, { type: "float", value }] }), port, "127.0.0.1");
  software.send(toBuffer({ address: "/go", args: [1] }), port, "127.0.0.1");
  await vi.waitFor(() => expect(hear).toHaveBeenCalledWith({ address: "/go", args: [1] }));
  expect(hear).toHaveBeenCalledTimes(1);
  expect(warnings).toHaveBeenCalledTimes(1);
  osc.close();
  software.close();
});
