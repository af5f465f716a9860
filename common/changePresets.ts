type JsonObject = { readonly [name: string]: unknown };

/** Presets of path faders, by their names, and launchers by the groups they belong to. Older scripts write them whole. */
export const FADER_MAPS = ["presets", "sequences", "launchers"] as const;

/** What is kept of control pads. */
const PAD_MAPS = ["padPresets", "padSequences", "padLaunchers", "scenes", "configurations"] as const;

export const PRESET_MAPS = [...FADER_MAPS, ...PAD_MAPS] as const;

/**
 * The stored presets after what one performer has changed; null removes. What was removed is remembered by name, so
 * that a device that still has it does not bring it back.
 */
export function changePresets(stored: JsonObject, changes: JsonObject): JsonObject {
  const removed = objectOf(stored.removed);
  const maps = PRESET_MAPS.map((map) => {
    const changed = Object.entries(objectOf(changes[map]));
    const gone = changed.filter(([, data]) => data === null).map(([key]) => key);
    const goneBefore = Array.isArray(removed[map]) ? removed[map] : [];
    const keys = new Set(changed.map(([key]) => key));
    const entries = [...Object.entries(objectOf(stored[map])).filter(([key]) => !keys.has(key)), ...changed];
    return {
      map,
      entries: Object.fromEntries(entries.filter(([, data]) => data !== null)),
      removed: [...goneBefore.filter((key) => !keys.has(key)), ...gone],
    };
  });
  return {
    ...Object.fromEntries(maps.map(({ map, entries }) => [map, entries])),
    removed: Object.fromEntries(maps.map(({ map, removed }) => [map, removed])),
  };
}

function objectOf(value: unknown): JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value) ? { ...value } : {};
}
