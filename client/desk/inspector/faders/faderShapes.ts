/** Ready-made lines for faders. Each begins where its fader stands at 0. */
export const FADER_SHAPES = {
  upright: { label: "Upright", draw: (r) => `M0 ${r}V${-r}` },
  level: { label: "Level", draw: (r) => `M${-r} 0H${r}` },
  arc: { label: "Arc", draw: (r) => `M${-r} ${r / 2}A${r} ${r} 0 0 1 ${r} ${r / 2}` },
  ring: { label: "Ring", draw: (r) => `M0 ${-r}A${r} ${r} 0 1 1 0 ${r}A${r} ${r} 0 1 1 0 ${-r}Z` },
  wave: {
    label: "Wave",
    // S mirrors the control point before it: for a radius of 10, (-5, -10) becomes (5, 10), so
    // crest and trough join smoothly in the middle.
    draw: (r) => `M${-r} 0C${-r / 2} ${-r} ${-r / 2} ${-r} 0 0S${r / 2} ${r} ${r} 0`,
  },
} satisfies Readonly<Record<string, { readonly label: string; draw(radius: number): string }>>;

/**
 * Follows the table's keys, so a new shape needs only its entry there.
 */
export type FaderShape = keyof typeof FADER_SHAPES;
