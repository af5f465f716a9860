const RETRY_MS = 250;

/** Resolves at the first HTTP answer, whatever its status. */
export async function waitForServer(url: string, timeoutMs = 20_000): Promise<void> {
  const end = performance.now() + timeoutMs;
  while (true) {
    const signal = AbortSignal.timeout(Math.max(1, Math.ceil(end - performance.now())));
    try {
      const answer = await fetch(url, { signal, redirect: "manual" });
      await answer.body?.cancel();
      return;
    } catch {
      if (performance.now() >= end) throw new Error("server did not start");
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }
}
