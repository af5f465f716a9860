import { type Launcher, putIntoSlot, readLauncher } from "../launcher/launcherRules.ts";

/** A slot of some launcher. Banks and slots count from 0. */
export interface SlotPlace {
  readonly uid: string;
  readonly bank: number;
  readonly slot: number;
}

export const slotKey = ({ uid, bank, slot }: SlotPlace) => `${uid}:${bank}:${slot}`;

/** Null for no slot. */
export function readSlotKey(key: string): SlotPlace | null {
  const [, uid, bank, slot] = /^(.+):(\d+):(\d+)$/.exec(key) ?? [];
  return uid === undefined ? null : { uid, bank: Number(bank), slot: Number(slot) };
}

/** Launchers as they are kept, by uid. `usual` is how many slots a bank has whose number nobody has said. */
export function readLaunchers(kept: readonly (readonly [uid: string, data: unknown])[], usual: number) {
  return kept.map(([uid, data]) => {
    const launcher = readLauncher(data, { slots: 0, banks: 0 });
    const slots = launcher.banks[0]?.slots.length || usual;
    return [uid, readLauncher(data, { slots, banks: 1 })] as const;
  });
}

type Launchers = ReturnType<typeof readLaunchers>;

/** Every bank has as many slots to choose as the first. */
export function slotPlaces(launchers: Launchers): SlotPlace[] {
  return launchers.flatMap(([uid, { banks }]) =>
    banks.flatMap((_, bank) => (banks[0]?.slots ?? []).map((_, slot) => ({ uid, bank, slot }))),
  );
}

/** The first slot that recalls a preset. */
export function findPresetSlot(launchers: Launchers, name: string): SlotPlace | null {
  for (const [uid, { banks }] of launchers) {
    for (const [bank, { slots }] of banks.entries()) {
      const slot = slots.findIndex((held) => held?.type === "preset" && held.name === name);
      if (slot >= 0) return { uid, bank, slot };
    }
  }
  return null;
}

/** The launchers that change when a preset goes to another slot, or to none. */
export function assignPreset(
  launchers: Launchers,
  name: string,
  to: SlotPlace | null,
): Map<string, Launcher> {
  const all = new Map(launchers);
  const changed = new Map<string, Launcher>();
  const put = ({ uid, bank, slot }: SlotPlace, isHere: boolean) => {
    const launcher = changed.get(uid) ?? all.get(uid);
    const content = isHere ? ({ type: "preset", name } as const) : null;
    if (launcher) changed.set(uid, putIntoSlot(launcher, bank, slot, content));
  };
  const from = findPresetSlot(launchers, name);
  if (from) put(from, false);
  if (to) put(to, true);
  return changed;
}
