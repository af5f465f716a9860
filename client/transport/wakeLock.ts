import { transport } from "../state/transport.ts";

/** Keeps the screen awake while the score plays. */
let lock: WakeLockSentinel | null = null;

export async function acquireWakeLock(): Promise<void> {
  if (lock) return;
  if (!("wakeLock" in navigator)) {
    console.log("[WakeLock] API not supported");
    return;
  }
  try {
    const granted = await navigator.wakeLock.request("screen");
    // The score may have been paused while the lock was being asked for.
    if (!transport.isPlaying || lock) {
      await granted.release();
      return;
    }
    lock = granted;
    console.log("[WakeLock] Screen wake lock acquired");
    granted.addEventListener("release", () => {
      console.log("[WakeLock] Screen wake lock released");
      if (lock === granted) lock = null;
    });
  } catch (error) {
    const { name, message } = error instanceof Error ? error : new Error(String(error));
    console.log(`[WakeLock] Failed to acquire: ${name}, ${message}`);
  }
}

export function releaseWakeLock(): void {
  void lock?.release();
  lock = null;
}

// The platform drops the lock while the page is hidden.
document.addEventListener("visibilitychange", () => {
  if (!document.hidden && transport.isPlaying) void acquireWakeLock();
});
