/** Lets the page do all else that waits, such as a frame, before work goes on. A timer would wait longer. */
export function breathe(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Work that yields whenever a few milliseconds of it are done. */
export type LongWork = Generator<void, void, void>;

/** Does it bit by bit. A caller that cannot wait calls `finish` meanwhile. */
export async function workInBreaths(work: LongWork): Promise<void> {
  while (!work.next().done) await breathe();
}

export function finish(work: LongWork): void {
  while (!work.next().done);
}
