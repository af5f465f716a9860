import { positionAt } from "../../../common/scoreTime.ts";
import type { Position, Transport } from "./transport.ts";

type Reported = { readonly [K in keyof Position]?: unknown };

/**
 * Where a pause freezes the room. While the server's own clock counts, it knows the moment better than a
 * message that crossed the network; else only the client that pauses knows where it stands.
 */
export function resolvePausedPosition(
  state: Partial<Omit<Transport, "reversed">>,
  reported: Reported = {},
  now = 0,
): Position {
  const { startTimestamp = null, duration = 0, scoreWidth = 0 } = state;
  const playheadX = state.playheadX ?? 0;
  if (startTimestamp === null) {
    const scoreMs = toNumber(reported.elapsedTime);
    const x = toNumber(reported.playheadX);
    return {
      elapsedTime: Number.isFinite(scoreMs) ? scoreMs : (state.elapsedTime ?? 0),
      playheadX: Number.isFinite(x) && x >= 0 ? x : playheadX,
    };
  }
  const measured = (now - startTimestamp) * (state.speedMultiplier || 1);
  const elapsedTime = Math.max(0, Math.min(measured, duration));
  return { elapsedTime, playheadX: positionAt(elapsedTime, { scoreWidth, duration }) ?? playheadX };
}

function toNumber(value: unknown): number {
  return value === undefined ? Number.NaN : Number(value);
}
