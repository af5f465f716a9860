import type { PresetScope } from "../../state/presetScope.ts";

/** What travels between this page and the others when elements are shown and hidden. */
interface Exchange {
  readonly sends: boolean;
  readonly follows: boolean;
}

/** By whose settings these are, and by what the performer shares of the view. */
const EXCHANGES: Readonly<Record<PresetScope, Readonly<Record<string, Exchange>>>> = {
  user: {
    local: { sends: false, follows: false },
    receive: { sends: false, follows: false },
    broadcast: { sends: true, follows: false },
  },
  composition: {
    local: { sends: true, follows: true },
    receive: { sends: true, follows: true },
    broadcast: { sends: true, follows: false },
  },
};

export function exchangeOf(scope: PresetScope, viewSyncMode: string): Exchange {
  return EXCHANGES[scope][viewSyncMode] ?? EXCHANGES[scope]["local"]!;
}
