import { identity } from "../../state/identity.ts";

/** The mean colour of the clients with these names, faint; empty when none of them is in the room. */
export function playersColor(names: readonly string[]): string {
  const colors = names.flatMap((name) => {
    const color = identity.clients.find((client) => client.name === name)?.color ?? "";
    const channels = /^#(..)(..)(..)$/
      .exec(color)
      ?.slice(1)
      .map((channel) => Number.parseInt(channel, 16));
    return channels ? [channels] : [];
  });
  if (colors.length === 0) return "";
  const mean = (channel: number) =>
    Math.round(colors.reduce((sum, color) => sum + color[channel]!, 0) / colors.length);
  return `rgba(${mean(0)}, ${mean(1)}, ${mean(2)}, 0.2)`;
}
