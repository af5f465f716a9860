/**
 * Between telling the room something and hearing it back, the room's older word must not undo it. The guard
 * of a "play" or "pause" ends when the room is seen doing so, that of a "jump" with its echo, and each after a
 * second, should the answer be lost.
 */
const LONGEST_MS = 1000;

export function makeEchoGuard(now: () => number) {
  let play: { readonly playing: boolean; readonly until: number } | null = null;
  let jumps: { readonly x: number; readonly until: number }[] = [];
  /** The last jump that was answered. One that others have made as well is answered twice. */
  let answered: { readonly x: number; readonly until: number } | null = null;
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
    expectJump(x: number): void {
      if (waiting().length === 0) overtaken = false;
      jumps = [...waiting(), { x, until: now() + LONGEST_MS }];
    },
    /** True while the room's positions are older than this page's own. */
    isUp: () => (play !== null && play.until > now()) || waiting().length > 0,
    onRoomPlaying(playing: boolean): void {
      if (play?.playing === playing) play = null;
    },
    /** What a jump from the room asks of this page. */
    judgeJump(x: number): "go there" | "own echo" {
      const place = waiting().findIndex((jump) => jump.x === x);
      if (place < 0 && answered?.x === x && answered.until > now()) return "own echo";
      answered = jumps[place] ?? null;
      if (place < 0) {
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
      answered = null;
      overtaken = false;
    },
  };
}

export const echoGuard = makeEchoGuard(() => performance.now());
