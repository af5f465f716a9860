/** What a driver offers to find and open one of its devices. */
export interface DevicePort {
  getPortCount(): number;
  getPortName(at: number): string;
  openPort(at: number): void;
}

export const devicesOf = (port: DevicePort): string[] =>
  Array.from({ length: port.getPortCount() }, (_, at) => port.getPortName(at));

/** An instrument may be plugged in, and its software started, after the server. */
const LOOK_AGAIN_MS = 5000;

/** Opens the first device that has `name` in its own name, now or as soon as there is one. The answer ends the search. */
export function openWhenThere(port: DevicePort, name: string, onOpen: (device: string) => void): () => void {
  const missing = open();
  if (missing === null) return () => {};
  console.warn(`[MIDI] ${missing}. It is opened when it comes.`);
  const looking = setInterval(() => {
    if (open() !== null) return;
    clearInterval(looking);
    console.log(`[MIDI] "${name}" is there now.`);
  }, LOOK_AGAIN_MS).unref();
  return () => clearInterval(looking);

  /** Answers what stands in the way. */
  function open(): string | null {
    const names = devicesOf(port);
    const at = names.findIndex((device) => device.toLowerCase().includes(name.toLowerCase()));
    if (at < 0) return `There is no device "${name}" (found: ${names.join(", ") || "none"})`;
    try {
      port.openPort(at);
    } catch (error) {
      return `"${names[at]}" cannot be opened: ${error instanceof Error ? error.message : error}`;
    }
    onOpen(names[at] ?? name);
    return null;
  }
}
