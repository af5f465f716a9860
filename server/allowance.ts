import { SAID } from "./limits.ts";

/** Keeps account of what one device says, since all the others have to take it in. */
export class Allowance {
  /** By when the others have taken in all that it has said. */
  private takenIn = 0;
  private readonly atOnce: number;

  constructor(atOnce = SAID.atOnce) {
    this.atOnce = atOnce;
  }

  /** Notes that it has said so much. Answers for how many ms it has to be silent now. */
  spend(bytes: number, messages = 1): number {
    const now = performance.now();
    const cost = bytes + messages * SAID.eachMessage;
    this.takenIn = Math.max(this.takenIn, now) + (1000 * cost) / SAID.perSecond;
    return this.silence(now);
  }

  silence(now = performance.now()): number {
    return Math.max(0, this.takenIn - now - (1000 * this.atOnce) / SAID.perSecond);
  }
}
