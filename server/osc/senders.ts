import { Allowance } from "../allowance.ts";
import { SAID } from "../limits.ts";

/** How many addresses are remembered: anybody can write any on a packet. */
const MOST = 1000;

/** Keeps outside software from saying more than the pages can take in. What is too much is passed over. */
export function watchSenders() {
  const senders = new Map<string, Allowance>();
  const told = new Set<string>();

  return {
    /** Whether what comes from there is heard now. */
    isHeard(address: string): boolean {
      if ((senders.get(address)?.silence() ?? 0) === 0) return true;
      if (!told.has(address) && told.size < MOST)
        console.warn(`[OSC] ${address} sends more than the pages can take in. Some of it is passed over.`);
      told.add(address);
      return false;
    },

    heard(address: string, bytes: number, messages: number): void {
      if (senders.size >= MOST) senders.clear();
      const sender = senders.get(address) ?? new Allowance(SAID.atOnceFromOutside);
      senders.set(address, sender);
      sender.spend(bytes, messages);
    },
  };
}
