import type { VersionPair } from "./versionsThread.ts";

const ADDRESS = "/client/versionsThread.js";

/** Writes into each place what is new in its version, once somebody sees that place: scores can be large. */
export function tellVersionsApart(places: ReadonlyMap<Element, VersionPair>): void {
  const seen: Element[] = [];
  let isReading = false;
  const sight = new IntersectionObserver((entries) => {
    for (const { isIntersecting, target } of entries) {
      if (!isIntersecting) continue;
      sight.unobserve(target);
      seen.push(target);
    }
    if (!isReading && seen.length > 0) void readOn();
  });
  for (const place of places.keys()) sight.observe(place);

  async function readOn(): Promise<void> {
    isReading = true;
    const thread = new Worker(ADDRESS, { type: "module" });
    for (let place = seen.shift(); place?.isConnected; place = seen.shift())
      place.textContent = await ask(thread, places.get(place)!);
    thread.terminate();
    isReading = false;
  }
}

function ask(thread: Worker, pair: VersionPair): Promise<string> {
  return new Promise((resolve) => {
    thread.onmessage = ({ data }: MessageEvent<string>) => resolve(data);
    thread.onerror = () => resolve("");
    thread.postMessage(pair);
  });
}
