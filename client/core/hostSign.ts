/** A page of guests behind a proxy reaches nobody there, and goes on without. */
const PATIENCE_MS = 500;

/** On the server's own machine, gets the sign by which the server knows this browser as the host's. */
export async function takeHostSign(hostPort: number | undefined): Promise<void> {
  if (hostPort === undefined || location.protocol === "https:") return;
  const signal = AbortSignal.timeout(PATIENCE_MS);
  await fetch(`http://${location.hostname}:${hostPort}/`, { credentials: "include", signal }).catch(() => {});
}
