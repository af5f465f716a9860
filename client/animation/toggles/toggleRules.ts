import type { AnimCfg } from "../animCfg.ts";

/** What performers have switched on an animation, as its label shows it. */
export interface Toggle {
  /** Its values go out as OSC. */
  readonly oscMode: boolean;
  /** Of the client that has switched it on last. */
  readonly oscColor: string | null;
  /** Which of its states it is in; 0 is the first. */
  readonly stateIndex: number;
  readonly color: string | null;
  /** This client has switched on its OSC, or has taken it out of its first state. */
  readonly isOwn: boolean;
}

export const UNTOUCHED: Toggle = {
  oscMode: false,
  oscColor: null,
  stateIndex: 0,
  color: null,
  isOwn: false,
};

export type Toggles = Pick<AnimCfg, "oscToggle" | "toggleStates" | "toggleColors">;

/** What a performer's double-click makes of it: the next of its states, or OSC on and off. Null with nothing to switch. */
export function afterDoubleClick(before: Toggle, toggles: Toggles, ownColor: string): Toggle | null {
  const { oscToggle, toggleStates, toggleColors } = toggles;
  if (toggleStates) {
    const stateIndex = (before.stateIndex + 1) % toggleStates.length;
    const color = colorOf(stateIndex, toggleColors, ownColor);
    return { ...before, stateIndex, color, isOwn: stateIndex > 0 };
  }
  if (!oscToggle) return null;
  if (before.oscMode) return { ...before, oscMode: false, isOwn: false };
  return { ...before, oscMode: true, oscColor: ownColor, isOwn: true };
}

function colorOf(state: number, written: readonly string[] | null, ownColor: string): string | null {
  const color = written?.[state];
  if (!color) return state === 0 ? null : ownColor;
  if (color === "none" || color === "null") return null;
  return color === "#client" || color === "client" ? ownColor : color;
}

export interface StateChange {
  readonly stateIndex: number;
  readonly stateName: string;
  readonly color: string | null;
  readonly uid: string;
  /** The performer's place among the names of the project, from 1; 0 for none of them. */
  readonly clientIndex: number;
}

/** What `onToggle:` asks for: outside software is told who has claimed the state, or a cue fires. */
export type ToggleOrder =
  { readonly type: "claim"; readonly addr: string } | { readonly type: "cue"; readonly text: string };

const CLAIM = /\bosc\s*\(\s*addr:\s*\/?\/?([^,\s)]+)/;

export function readOnToggle(written: string, change: StateChange): ToggleOrder {
  const addr = CLAIM.exec(written)?.[1];
  if (addr) return { type: "claim", addr };
  const values: Readonly<Record<string, string | number | null>> = {
    $stateName: change.stateName,
    $state: change.stateIndex,
    $uid: change.uid,
    $color: change.color,
    $clientIndex: change.clientIndex,
  };
  const text = written.replace(/\$(?:stateName|state|uid|color|clientIndex)/g, (name) =>
    String(values[name] ?? ""),
  );
  return { type: "cue", text };
}
