import { fieldsOf } from "../engine/places.ts";

export interface Slot {
  readonly type: "preset" | "sequence";
  readonly name: string;
}

export interface Bank {
  readonly name: string;
  readonly slots: readonly (Slot | null)[];
}

/** What the buttons under a pad or a group of faders hold. */
export interface Launcher {
  readonly currentBank: number;
  /** What the buttons show: the slots of the bank, or all sequences. */
  readonly mode: "preset" | "sequence";
  /** Presets glide to their places. */
  readonly tween: boolean;
  readonly visible: boolean;
  readonly banks: readonly Bank[];
}

export interface LauncherSize {
  /** In each bank. */
  readonly slots: number;
  readonly banks: number;
}

/** A launcher as it is kept, with at least as many banks and slots as are asked for. */
export function readLauncher(data: unknown, size: LauncherSize): Launcher {
  const { currentBank, mode, tween, visible, banks } = fieldsOf(data);
  const kept = Array.isArray(banks) ? banks : [];
  const all = Array.from({ length: Math.max(kept.length, size.banks, 1) }, (_, index) =>
    readBank(kept[index], index, size.slots),
  );
  const bank = Number.isInteger(currentBank) ? Number(currentBank) : 0;
  return {
    currentBank: Math.min(Math.max(bank, 0), all.length - 1),
    mode: mode === "sequence" ? "sequence" : "preset",
    tween: tween !== false,
    visible: visible !== false,
    banks: all,
  };
}

function readBank(data: unknown, index: number, count: number): Bank {
  const { name, slots } = fieldsOf(data);
  const kept = Array.isArray(slots) ? slots : [];
  return {
    name: typeof name === "string" ? name : `Bank ${index + 1}`,
    slots: Array.from({ length: Math.max(kept.length, count) }, (_, slot) => readSlot(kept[slot])),
  };
}

function readSlot(data: unknown): Slot | null {
  const { type, name } = fieldsOf(data);
  if (typeof name !== "string" || name === "") return null;
  return { type: type === "sequence" ? "sequence" : "preset", name };
}

/** What the buttons show. Sequences run on from bank to bank. */
export function shownSlots(launcher: Launcher, count: number, sequences: readonly string[]): (Slot | null)[] {
  const { currentBank, mode, banks } = launcher;
  return Array.from({ length: count }, (_, index) => {
    if (mode === "preset") return banks[currentBank]?.slots[index] ?? null;
    const name = sequences[currentBank * count + index];
    return name === undefined ? null : { type: "sequence", name };
  });
}

/** The one before the first is the last. */
export function turnBank(launcher: Launcher, by: 1 | -1): Launcher {
  const count = launcher.banks.length;
  return { ...launcher, currentBank: (launcher.currentBank + by + count) % count };
}

export function putIntoSlot(launcher: Launcher, bank: number, slot: number, content: Slot | null): Launcher {
  const banks = launcher.banks.map((one, index) =>
    index === bank ? { ...one, slots: one.slots.map((old, at) => (at === slot ? content : old)) } : one,
  );
  return { ...launcher, banks };
}
