import { makeListeners } from "./listeners.ts";

/** One answered ping: its round trip and what it says of the server's clock, in ms. */
interface ClockSample {
  readonly rtt: number;
  /** Server time = local time + offset. */
  readonly offset: number;
}

/** The room's transport as the server last described it. */
interface TransportAnchor {
  /** The server's instant at which score time 0 passed, given the present speed. */
  readonly startTimestamp: number | null;
  readonly speedMultiplier: number;
  readonly isPlaying: boolean;
}

const MAX_SAMPLES = 10;
/** A trip that took so much longer than the best one was held up, on one way or the other. */
const MUCH_LONGER_MS = 10;
/** No network is this uneven: the page's own clock has stood still, as in a laptop that was closed. */
const CLOCK_JUMP_MS = 250;
/** A clock that moves by more belongs to another server, started since. */
const OTHER_CLOCK_MS = 1000;

/** Knows the server's clock to a few milliseconds, from pings, and through it the room's score time. */
export function makeServerClock(now: () => number) {
  const moves = makeListeners<[ms: number]>("[clock] An instant was not moved:");
  /** The answered pings of the present connection. */
  let samples: readonly ClockSample[] = [];
  /** What the room's clock is ahead of this page's, as last known. */
  let offset: number | null = null;
  /** The least that the room's clock can be ahead, by the server's last word, which was under way for a while. */
  let atLeast = Number.NEGATIVE_INFINITY;
  let rtt: number | null = null;
  let transport: TransportAnchor | null = null;
  let pings = 0;
  let pongs = 0;

  function recordSample(t0: number, t1: number, serverTime: number): void {
    const trip = t1 - t0;
    if (!Number.isFinite(trip) || trip < 0 || !Number.isFinite(serverTime)) return;
    const sample = { rtt: trip, offset: serverTime - (t0 + t1) / 2 };
    const before = offset ?? 0;
    const hasJumped = isReady() && Math.abs(sample.offset - before) > CLOCK_JUMP_MS + trip / 2;
    samples = hasJumped ? [sample] : [...samples, sample].slice(-MAX_SAMPLES);
    // The shortest trips say most; the median of three of them forgives one that lies.
    const byTrip = samples.toSorted((a, b) => a.rtt - b.rtt);
    const best = byTrip.slice(0, 3).filter((one) => one.rtt <= byTrip[0]!.rtt + MUCH_LONGER_MS);
    const offsets = best.map((sample) => sample.offset).sort((a, b) => a - b);
    rtt = best[0]!.rtt;
    offset = offsets[Math.floor(offsets.length / 2)]!;
    if (Math.abs(offset - before) > OTHER_CLOCK_MS) moves.tell(offset - before);
  }

  const isReady = () => samples.length > 0;

  const serverNow = (localNow = now()) => (isReady() ? localNow + offset! : null);

  const toLocal = (serverMs: number) => (isReady() && Number.isFinite(serverMs) ? serverMs - offset! : null);

  /** The anchor, while score time can be worked out from it. */
  function running(): { start: number; speed: number } | null {
    if (!isReady() || !transport?.isPlaying || transport.startTimestamp === null) return null;
    return transport.speedMultiplier > 0
      ? { start: transport.startTimestamp, speed: transport.speedMultiplier }
      : null;
  }

  function transportScoreMs(localNow = now()): number | null {
    const anchor = running();
    return anchor && (localNow + offset! - anchor.start) * anchor.speed;
  }

  return {
    /** On a new connection, there may be another server. */
    restart(): void {
      samples = [];
      atLeast = Number.NEGATIVE_INFINITY;
      rtt = null;
    },
    /** The server has said on its own account what its clock shows. */
    hearWord(serverTime: number): void {
      atLeast = serverTime - now();
    },
    /** What the room's clock is ahead of this page's, also while the line is down; null before the first answer. */
    lastOffset: () => offset,
    /** Called when the clock counts from elsewhere, by how much. */
    onMoved: moves.add,
    /** The server's time for callers that can't wait until it has answered, as on a new line or after a sleep. */
    roughlyNow(): number | undefined {
      const ahead = Math.max(isReady() ? offset! : atLeast, atLeast);
      return Number.isFinite(ahead) ? now() + ahead : undefined;
    },
    countPing(): void {
      pings += 1;
    },
    recordSample,
    onTimePong(message: Readonly<Record<string, unknown>>, localNow = now()): void {
      const { t0, serverNow: serverTime } = message;
      if (!Number.isFinite(t0) || !Number.isFinite(serverTime)) return;
      pongs += 1;
      recordSample(t0 as number, localNow, serverTime as number);
      if ("startTimestamp" in message || "isPlaying" in message) this.updateTransport(message);
    },
    updateTransport(told: Readonly<Record<string, unknown>> | undefined): void {
      if (!told) return;
      const { startTimestamp, speedMultiplier, isPlaying } = told;
      transport = {
        startTimestamp: Number.isFinite(startTimestamp) ? (startTimestamp as number) : null,
        speedMultiplier: Number.isFinite(speedMultiplier) ? (speedMultiplier as number) || 1 : 1,
        isPlaying: Boolean(isPlaying),
      };
    },
    isReady,
    serverNow,
    /** The local instant of a server time, or null while the clock is not known. */
    toLocal,
    /** The local instant at which the room reaches a score time; null unless it runs forwards. */
    scoreTimeToLocalWall(scoreMs: number): number | null {
      const anchor = running();
      return anchor && Number.isFinite(scoreMs) ? toLocal(anchor.start + scoreMs / anchor.speed) : null;
    },
    /** The score time that the room has reached; null unless it runs forwards. */
    transportScoreMs,
    /** For checking two machines side by side. */
    debugInfo() {
      const tenth = (ms: number | null) => (ms === null ? null : Math.round(ms * 10) / 10);
      const whole = (ms: number | null) => (ms === null ? null : Math.round(ms));
      return {
        ready: isReady(),
        offsetMs: isReady() ? tenth(offset) : null,
        rttMs: tenth(rtt),
        samples: samples.length,
        pings,
        pongs,
        serverNow: whole(serverNow()),
        transport: transport && { ...transport },
        transportScoreMs: whole(transportScoreMs()),
      };
    },
  };
}
