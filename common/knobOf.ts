interface FromOutside {
  readonly address: string;
  readonly args: readonly unknown[];
}

/** The knob of outside software that speaks in a message. Its last value holds for whoever comes later; a bang has none. */
export function knobOf({ address, args }: FromOutside): string | null {
  if (args.length === 0) return null;
  // This address serves every parameter of every cue, and names them in its first two arguments.
  return address === "/velmora/set" ? [address, ...args.slice(0, 2)].join(" ") : address;
}
