import type { Presets } from "../engine/makePresets.ts";

/** In what the panels of pads and of faders differ. */
export interface PanelLook {
  readonly presets: Presets;
  readonly prefix: "controlxy" | "o2p";
  readonly title: string;
  /** Said for a moment when something has been kept. */
  readonly saved: string;
  /** In a bank whose number of slots nobody has said. */
  readonly slots: number;
  readonly signs: {
    readonly loop: string;
    readonly nested: string;
    readonly timed: string;
    readonly edit: string;
    readonly remove: string;
  };
}

export const idIn = ({ prefix }: PanelLook, part: string) => `${prefix}-${part}`;
