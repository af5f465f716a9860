/**
 * A thread that has nothing to do but to stay awake. It sleeps when the device does, or when the browser has frozen the page,
 * and goes on while the page is busy: by it, a page knows one from the other.
 */
const BEAT_MS = 250;
/** How late, in ms, a thread is that has slept. */
const SLEEP_MS = 1000;
/** How long, in ms, its answer is waited for. */
const PATIENCE_MS = 500;

/** The thread's program. It answers how long it has been awake. */
const SCRIPT = `
let last = performance.now(), awakeSince = last;
const beat = () => {
  const now = performance.now();
  if (now - last > ${SLEEP_MS}) awakeSince = now;
  last = now;
};
setInterval(beat, ${BEAT_MS});
onmessage = () => {
  beat();
  postMessage(last - awakeSince);
};`;

let thread: Worker | null = null;

/** To be called early: it knows of no sleep from before. */
export function startRestlessThread(): void {
  const address = URL.createObjectURL(new Blob([SCRIPT], { type: "text/javascript" }));
  try {
    thread = new Worker(address);
  } catch (error) {
    console.warn("[waking] A busy page will be taken for one that has slept:", error);
  }
  URL.revokeObjectURL(address);
}

/** The instant of the page's clock since which the device has been awake; infinite when nobody knows. */
export function awakeSince(): Promise<number> {
  return new Promise((resolve) => {
    if (!thread) return resolve(Number.POSITIVE_INFINITY);
    const hear = ({ data }: MessageEvent<number>) => resolve(performance.now() - data);
    thread.addEventListener("message", hear, { once: true });
    thread.postMessage(null);
    setTimeout(resolve, PATIENCE_MS, Number.POSITIVE_INFINITY);
  });
}
