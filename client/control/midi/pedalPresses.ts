import { type MidiEvent, specToString } from "../../../common/midiEvent.ts";

/** A page on the server's own machine hears a device twice, the second time by way of the room. */
const TWICE_MS = 300;

/** Tells the press of a pedal or key from what its device says besides. */
export function makePressFilter(): (event: MidiEvent, isRelayed: boolean, now: number) => boolean {
  const values = new Map<string, number | null>();
  const presses = new Map<string, { readonly isRelayed: boolean; readonly at: number }>();
  return (event, isRelayed, now) => {
    const { kind, on, value } = event;
    const spec = specToString(event);
    const source = `${spec} ${isRelayed}`;
    const before = values.get(source) ?? null;
    values.set(source, on ? value : null);
    // A knob on its way tells each step; a pedal that never tells its release, the same value again.
    if (!on || (kind === "cc" && before !== null && before !== value)) return false;
    const last = presses.get(spec);
    if (last && last.isRelayed !== isRelayed && now - last.at < TWICE_MS) return false;
    presses.set(spec, { isRelayed, at: now });
    return true;
  };
}
