import { attempt, order } from "./askRoute.ts";
import { messageLine } from "./message.ts";

const ASK_EVERY_MS = 700;
const GIVE_UP_AFTER_MS = 30_000;

export function wireRestart(): void {
  const say = messageLine("restart-msg");
  document.getElementById("restart-btn")!.addEventListener("click", () =>
    attempt(say, async () => {
      say("Restarting…");
      await order("/api/restart");
      if (await reloadWhenBack(GIVE_UP_AFTER_MS)) return;
      say("✗ Server did not come back — check the terminal / relaunch Velmora.", "error");
    }),
  );
}

/** The page must not go on saying "running" when the server is gone. */
export async function watchForLoss(): Promise<void> {
  if (await serverAnswers()) return;
  document.body.classList.add("server-lost");
  document.getElementById("running-text")!.textContent = "Server not answering";
  await reloadWhenBack(Number.POSITIVE_INFINITY);
}

/** Reloads the page as soon as the server answers; false when it did not in time. */
async function reloadWhenBack(withinMs: number): Promise<boolean> {
  const start = performance.now();
  while (performance.now() - start <= withinMs) {
    await new Promise((resolve) => setTimeout(resolve, ASK_EVERY_MS));
    if (!(await serverAnswers())) continue;
    location.reload();
    return true;
  }
  return false;
}

async function serverAnswers(): Promise<boolean> {
  const answer = await fetch("/api/server-info").catch(() => undefined);
  return answer?.ok === true;
}
