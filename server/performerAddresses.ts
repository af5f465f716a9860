import { type NetworkInterfaceInfo, networkInterfaces } from "node:os";

export interface PerformerAddress {
  readonly url: string;
  /** The system's name of the network; none for an address that a proxy has. */
  readonly network?: string;
}

/** Networks within this machine, such as those of virtual machines, and tunnels: no tablet in the hall is on one. */
const WITHIN =
  /^(br-|bridge|cni|docker|lxc|podman|tailscale|tap|tun|utun|vboxnet|veth|virbr|vmnet|wg|zt)|\b(Default Switch|Hamachi|Hyper-V|VirtualBox|VMware|VPN|WSL)\b/i;

/** The addresses at which other devices reach this machine's server, the likeliest first. */
export function performerAddresses(
  port: number,
  proxy?: URL,
  interfaces: NodeJS.Dict<readonly NetworkInterfaceInfo[]> = networkInterfaces(),
): PerformerAddress[] {
  const found = Object.entries(interfaces).flatMap(([network, addresses = []]) =>
    addresses
      // 169.254 is what a device gives itself that no network has answered.
      .filter(
        ({ family, internal, address }) => family === "IPv4" && !internal && !/^169\.254\./.test(address),
      )
      .map(({ address }) => ({ url: `http://${address}:${port}/`, network })),
  );
  const isWithin = ({ network }: { network: string }) => WITHIN.test(network);
  return [
    ...(proxy ? [{ url: proxy.href }] : []),
    ...found.filter((each) => !isWithin(each)),
    ...found.filter(isWithin),
  ];
}
