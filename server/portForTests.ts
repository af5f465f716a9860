import { createSocket } from "node:dgram";
import { once } from "node:events";
import { createServer } from "node:net";

/** Browsers go to all of these. Neither systems nor the consoles of servers take one by themselves. */
const FIRST = 11_000;
const LAST = 30_999;

/**
 * A port for a server that starts later or once more, and for its OSC. Other tests, whoever runs them, leave it alone: the port
 * after it is taken as long as this process runs.
 */
export async function portForTests(): Promise<number> {
  const port = FIRST + 2 * Math.floor(Math.random() * ((LAST - FIRST) / 2));
  const sign = createServer().unref();
  try {
    await once(sign.listen(port + 1), "listening");
    for (const open of [() => createServer().listen(port), () => createSocket("udp4").bind(port)]) {
      const door = open();
      await once(door, "listening");
      await new Promise<void>((resolve) => void door.close(() => resolve()));
    }
    return port;
  } catch {
    sign.close();
    return portForTests();
  }
}
