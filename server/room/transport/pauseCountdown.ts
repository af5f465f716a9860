/** The seconds that a countdown shows. Timers are off by some ms, which may not cost a second. */
function secondsShown(remainingMs: number): number {
  return Math.ceil((remainingMs - 50) / 1000);
}

export interface PauseCountdown {
  /** Ms of the server's monotonic clock. */
  readonly startedAt: number;
  secondsRemaining(): number;
  stop(): void;
}

/** Calls `onSecond` each second with the seconds that remain, and `onEnd` once at the end. */
export function countDown(
  duration: number,
  onSecond: (secondsRemaining: number) => void,
  onEnd: () => void,
): PauseCountdown {
  const startedAt = performance.now();
  const secondsRemaining = () => secondsShown(startedAt + duration - performance.now());
  const seconds = setInterval(() => {
    const shown = secondsRemaining();
    if (shown > 0) onSecond(shown);
  }, 1000);
  const end = setTimeout(
    () => {
      clearInterval(seconds);
      onEnd();
    },
    Math.min(duration, 2 ** 31 - 1),
  );
  return {
    startedAt,
    secondsRemaining,
    stop() {
      clearInterval(seconds);
      clearTimeout(end);
    },
  };
}
