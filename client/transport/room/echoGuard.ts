import type { MessageFields } from "../../../common/messages.ts";
import { nameOfEvent } from "../../../common/scoreEvent.ts";

const LONGEST_MS = 1000;

/**
 * Between telling the room something and hearing it back, the room's older word must not undo it. The guard of a "play" or
 * "pause" ends when the room is seen doing so, that of a "jump" with its echo, and each after a second, should the answer be
 * lost.
 */
export function makeEchoGuard(now: () => number) {
  let play: { readonly playing: boolean; readonly until: number } | null = null;
  let jumps: { readonly name: string; readonly until: number }[] = [];
  /** Another performer's jump arrived while an own one was under way. */
  let overtaken = false;

  function waiting() {
    jumps = jumps.filter((jump) => jump.until > now());
    return jumps;
  }

  return {
    expectPlaying(playing: boolean): void {
      play = { playing, until: now() + LONGEST_MS };
    },
    expectJump(name: string): void {
      if (waiting().length === 0) overtaken = false;
      jumps = [...waiting(), { name, until: now() + LONGEST_MS }];
    },
    /** True while the room's positions are older than this page's own. */
    isUp: () => (play !== null && play.until > now()) || waiting().length > 0,
    onRoomPlaying(playing: boolean): void {
      if (play?.playing === playing) play = null;
    },
    /** What a jump from the room asks of this page. `isMade`: it has made that by itself, or heard of it before. */
    judgeJump(name: string, isMade = false): "go there" | "own echo" {
      const place = waiting().findIndex((jump) => jump.name === name);
      if (place < 0) {
        if (isMade) return "own echo";
        overtaken = true;
        return "go there";
      }
      // The server answers in order, so whatever was sent before this one is answered as well.
      jumps = jumps.slice(place + 1);
      // The room took the other performer's jump first: this page's own is the later word.
      return overtaken && jumps.length === 0 ? "go there" : "own echo";
    },
    /** A new connection starts with the room's own word. */
    reset(): void {
      play = null;
      jumps = [];
      overtaken = false;
    },
  };
}

/**
 * The name by which a jump is known again when it comes back: its event, or the passage to which it has led. The same button
 * leads there anew each time that it is pressed.
 */
export function nameOfJump({ event, passage, playheadX }: MessageFields<"jump">): string {
  if (event) return `${nameOfEvent(event)} ${event.act}`;
  return passage ? `${passage.way} ${passage.count}` : String(playheadX);
}

export const echoGuard = makeEchoGuard(() => performance.now());
