import { positionAt, type ScoreSpan, scoreTimeAt } from "../../common/scoreTime.ts";
import type { Arrival, Company, Member } from "./company.ts";
import { listenForCopies } from "./copies.ts";
import { countDown, type PauseCountdown } from "./pauseCountdown.ts";
import { resolvePausedPosition } from "./pausedPosition.ts";
import {
  atRate,
  freshTransport,
  hasEnded,
  moveTo,
  type Position,
  playFrom,
  restAt,
  standAt,
  type Transport,
  whereItStands,
  withSpan,
} from "./transport.ts";

/** A pause this soon after a countdown began was pressed before its sender saw the countdown. */
const STRAGGLER_MS = 1000;

export type SharedTransport = ReturnType<typeof shareTransport>;

export interface Places {
  /** Nobody else has a project open. */
  isAlone(member: Member): boolean;
  /** It has another project open than the room plays. */
  isElsewhere(member: Member): boolean;
}

/**
 * Holds the room's transport and its pause countdown, obeys what members ask of them and tells the others. A
 * page that looks into another project shares play and pause; its positions, speeds and pause cues belong to
 * another drawing.
 */
export function shareTransport(company: Company, { isAlone, isElsewhere }: Places) {
  let transport: Transport = freshTransport;
  let countdown: PauseCountdown | null = null;
  const isNews = listenForCopies(() => ({ transport, isCountingDown: countdown !== null }));

  /** Answers whether there was one. */
  function endCountdown(): boolean {
    const ended = countdown !== null;
    countdown?.stop();
    countdown = null;
    return ended;
  }

  function resumeByItself(): void {
    countdown = null;
    const { playheadX, elapsedTime } = transport;
    transport = playFrom(transport, { playheadX, elapsedTime }, performance.now());
    company.tellAll("resume_after_pause", { playheadX, elapsedTime });
  }

  function reported({ message, from }: Arrival<"play"> | Arrival<"jump">): Position {
    if (isElsewhere(from)) return whereItStands(transport, performance.now());
    const { playheadX, elapsedTime } = message;
    return { playheadX, elapsedTime: elapsedTime ?? scoreTimeAt(playheadX, transport) ?? 0 };
  }

  /** The position that a pause holds: what the page says, and where the room stood for what it leaves out. */
  function held({ message, from }: Arrival<"cue_pause"> | Arrival<"resume_after_pause">): Position {
    const stood = whereItStands(transport, performance.now());
    if (isElsewhere(from)) return stood;
    const { playheadX = -1, elapsedTime = -1 } = message;
    return {
      playheadX: playheadX < 0 ? stood.playheadX : playheadX,
      elapsedTime: elapsedTime < 0 ? stood.elapsedTime : elapsedTime,
    };
  }

  return {
    isNews,
    current: () => transport,
    /** A room that plays or counts down is in use. */
    isBusy: () => transport.isPlaying || countdown !== null,

    /** What a page needs to work out where the room stands at any moment. */
    clockReading() {
      const { startTimestamp, speedMultiplier, isPlaying } = transport;
      return { serverNow: performance.now(), startTimestamp, speedMultiplier, isPlaying };
    },

    play(arrival: Arrival<"play">): void {
      const { message, from, frame } = arrival;
      const now = performance.now();
      const rate = (!isElsewhere(from) && message.speed) || transport.speedMultiplier;
      const isNewRate = rate !== transport.speedMultiplier;
      if (isNews(message, from, frame)) {
        const position = reported(arrival);
        transport = playFrom({ ...transport, speedMultiplier: rate }, position, now);
        if (endCountdown()) {
          company.tellAll("dismiss_pause_countdown", {});
          company.tellOthers(from, "resume_after_pause", position);
        }
      } else if (isNewRate) {
        transport = atRate(transport, rate, now);
      }
      if (isNewRate) company.tellOthers(from, "set_speed_multiplier", { multiplier: rate });
    },

    pause({ message, from, frame }: Arrival<"pause">): void {
      const now = performance.now();
      if (countdown && now - countdown.startedAt < STRAGGLER_MS) return;
      if (!isNews(message, from, frame)) return;
      if (endCountdown()) company.tellAll("dismiss_pause_countdown", {});
      let position = resolvePausedPosition(transport, isElsewhere(from) ? {} : message, now);
      if (transport.isPlaying) {
        // The rule above reads every score forward.
        position = {
          ...position,
          playheadX: positionAt(position.elapsedTime, transport) ?? position.playheadX,
        };
      }
      transport = standAt(transport, position, now);
      company.tellAll("pause", position);
    },

    jump(arrival: Arrival<"jump">): void {
      const { message, from, frame } = arrival;
      const isOwnAffair = isElsewhere(from) || (message.source === "restore" && !isAlone(from));
      if (isOwnAffair || !isNews(message, from, frame)) {
        // Its sender waits for the echo.
        from.line.send(frame);
        return;
      }
      transport = moveTo(transport, reported(arrival), performance.now());
      company.pass(frame);
    },

    setSpeed({ message, from, frame }: Arrival<"set_speed_multiplier">): void {
      const { multiplier, source, cue, pass } = message;
      if (multiplier === 0) return;
      if (isElsewhere(from) || (source === "preferences" && !isAlone(from))) {
        company.tell(from, "set_speed_multiplier", { multiplier: transport.speedMultiplier });
        return;
      }
      if (!isNews(message, from, frame)) return;
      transport = atRate(transport, multiplier, performance.now());
      company.tellOthers(from, "set_speed_multiplier", { multiplier, cue, pass });
    },

    pauseForCue(arrival: Arrival<"cue_pause">): void {
      const { message, from, frame } = arrival;
      if (isElsewhere(from) || !isNews(message, from, frame)) return;
      transport = restAt(transport, held(arrival), performance.now());
      company.pass(frame);
      const duration = message.duration ?? 0;
      if (duration <= 0) {
        resumeByItself();
        return;
      }
      countdown = countDown(
        duration,
        (secondsRemaining) => company.tellAll("pause_tick", { secondsRemaining, count: message.count }),
        resumeByItself,
      );
    },

    dismissCountdown({ message, from, frame }: Arrival<"dismiss_pause_countdown">): void {
      if (!isNews(message, from, frame)) return;
      endCountdown();
      company.pass(frame, (member) => member !== from);
    },

    resume(arrival: Arrival<"resume_after_pause">): void {
      if (!isNews(arrival.message, arrival.from, arrival.frame)) return;
      endCountdown();
      const position = held(arrival);
      transport = playFrom(transport, position, performance.now());
      company.tellOthers(arrival.from, "resume_after_pause", position);
    },

    measure(span: Required<ScoreSpan>): void {
      const { scoreWidth, duration, reversed } = transport;
      if (span.scoreWidth === scoreWidth && span.duration === duration && span.reversed === reversed) return;
      transport = withSpan(transport, span, performance.now());
    },

    startAfresh(span: Required<ScoreSpan>): void {
      endCountdown();
      transport = withSpan(freshTransport, span, performance.now());
    },

    /** A room that everybody left stops at the score's end, so that nobody finds it there still playing. */
    stopAtEndWhenEmpty(): void {
      const now = performance.now();
      if (company.members.size > 0 || !hasEnded(transport, now)) return;
      transport = standAt(transport, whereItStands(transport, now), now);
    },

    close: endCountdown,
  };
}
