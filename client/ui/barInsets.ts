/** How much of the window the bars cover above and below, in px, while they slide away as well. */
export interface BarInsets {
  readonly top: number;
  readonly bottom: number;
}

/** Reads the layout. */
export function readBarInsets(): BarInsets {
  const [above, below] = ["top-bar", "controls"].map((id) =>
    document.getElementById(id)?.getBoundingClientRect(),
  );
  return {
    top: above?.height ? Math.max(0, above.bottom) : 0,
    bottom: below?.height ? Math.max(0, innerHeight - below.top) : 0,
  };
}
