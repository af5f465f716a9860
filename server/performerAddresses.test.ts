/*
 * Checks, with made-up network interfaces, which addresses are offered to performers and in what
 * order.
 */
import { expect, test } from "vitest";
import { performerAddresses } from "./performerAddresses.ts";

const at = (address: string, internal = false) => [
  { address, internal, family: "IPv4" as const, netmask: "", mac: "", cidr: null },
];

test.each([
  [
    "Windows",
    {
      "vEthernet (WSL)": at("172.22.0.1"),
      "VirtualBox Host-Only Network": at("192.168.56.1"),
      Ethernet: at("169.254.7.8"),
      WLAN: at("192.168.1.20"),
      "Loopback Pseudo-Interface 1": at("127.0.0.1", true),
    },
    ["192.168.1.20 WLAN", "172.22.0.1 vEthernet (WSL)", "192.168.56.1 VirtualBox Host-Only Network"],
  ],
  [
    "a Mac",
    { bridge100: at("192.168.64.1"), en0: at("10.0.0.4") },
    ["10.0.0.4 en0", "192.168.64.1 bridge100"],
  ],
  ["Linux", { docker0: at("172.17.0.1"), wlp3s0: at("10.0.0.5") }, ["10.0.0.5 wlp3s0", "172.17.0.1 docker0"]],
])("on %s, performers are sent to the hall's network first", (_, interfaces, expected) => {
  // Without a proxy, no address is put in front of those found.
  const found = performerAddresses(8001, undefined, interfaces);
  expect(found.map(({ url, network }) => `${new URL(url).hostname} ${network}`)).toEqual(expected);
});
