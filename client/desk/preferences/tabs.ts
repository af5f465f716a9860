/** What the preferences dialog offers, tab by tab. Keys are those of `preferences.json`. */
interface Named {
  /**
   * A label can be reworded freely, a key cannot: what is stored under the old key is not found
   * under a new one.
   */
  readonly key: string;
  readonly label: string;
}

/**
 * `type` tells the variants apart, so checking it first gives access to the members of that
 * variant. Only a text may go without a default; the others must state what holds when nothing is
 * stored.
 */
export type PreferenceField = Named &
  (
    | { readonly type: "checkbox"; readonly default: boolean }
    | { readonly type: "color"; readonly default: string }
    | { readonly type: "text"; readonly default?: string; readonly placeholder?: string }
    | {
        readonly type: "select";
        readonly default: string;
        /**
         * The types do not tie `default` to this list: a default that is missing here still
         * compiles, so compare the two by eye when changing either.
         */
        readonly options: readonly string[];
        /** Belongs to this device, and never to the file. */
        readonly local?: true;
      }
    | {
        /**
         * Both take the same limits, so a field can change from one to the other without touching
         * its numbers.
         */
        readonly type: "number" | "range";
        readonly default: number;
        readonly min: number;
        readonly max: number;
        /**
         * Native fields count steps from `min`, not from zero. The duration starts at 0.1 with
         * steps of 0.1, so its default 10 is reached after 99 steps.
         */
        readonly step: number;
      }
  );

/**
 * Dividers and infos have no `key`, so whoever walks the rows must look at `type` before reading
 * one.
 */
export type PreferenceRow =
  | PreferenceField
  | { readonly type: "divider" }
  | { readonly type: "info"; readonly id: string; readonly text?: string };

export interface PreferenceTab {
  readonly label: string;
  readonly rows: readonly PreferenceRow[];
}

/**
 * Without `as const` the type would widen to `string`, and the object would no longer fit
 * `PreferenceRow`. The same object stands in several places, so it must not carry anything of its
 * own.
 */
const DIVIDER = { type: "divider" } as const;

/**
 * None of these has a default, so a missing one stays undefined and is not an empty text.
 */
export const PROJECT: PreferenceTab = {
  label: "Project",
  rows: [
    { key: "projectTitle", label: "Title", type: "text" },
    { key: "projectAuthor", label: "Author", type: "text" },
    { key: "projectDescription", label: "Description", type: "text" },
  ],
};

/**
 * The two selects marked `local` are the ones kept per device. The infos without text are places
 * for computed lines, found by their ids: with the defaults of 10 minutes, speed 1 and 100 px/sec,
 * the needed width is 100 × 600 ÷ 1 = 60000 px. Renaming such an id cuts it off from the code that
 * fills it.
 */
export const SETTINGS: PreferenceTab = {
  label: "Settings",
  rows: [
    { key: "darkMode", label: "Dark Mode", type: "checkbox", default: false },
    { key: "loopPlayback", label: "Loop", type: "checkbox", default: false },
    { key: "pinControls", label: "Pin Transport", type: "checkbox", default: true },
    { key: "pinTopbar", label: "Pin Top Bar", type: "checkbox", default: true },
    { key: "showGestureZones", label: "Gesture Zones", type: "checkbox", default: false },
    {
      key: "touchPanSingleFinger",
      label: "Single-finger pan when zoomed",
      type: "checkbox",
      default: false,
    },
    { key: "showScoreOverview", label: "Score Overview", type: "checkbox", default: false },
    {
      key: "scoreOverviewLive",
      label: "Score Overview shows animations (costs frame rate)",
      type: "checkbox",
      default: false,
    },
    { key: "audioSync", label: "Audio Sync", type: "checkbox", default: true },
    { key: "oscOutput", label: "OSC Output", type: "checkbox", default: true },
    { key: "scrollLeadIn", label: "Scroll Lead-In", type: "checkbox", default: true },
    { key: "requireAudioUnlock", label: "Require Audio Unlock", type: "checkbox", default: false },
    DIVIDER,
    {
      key: "networkSyncMode",
      label: "Network Sync",
      type: "select",
      local: true,
      default: "full",
      options: ["full", "disabled"],
    },
    {
      key: "viewSyncMode",
      label: "View Sync",
      type: "select",
      local: true,
      default: "local",
      options: ["local", "broadcast", "receive"],
    },
    {
      key: "defaultViewMode",
      label: "Default View",
      type: "select",
      default: "hybrid",
      options: ["hybrid", "scroll", "page"],
    },
    {
      key: "scrollDirection",
      label: "Scroll Direction",
      type: "select",
      default: "auto",
      options: ["auto", "ltr", "rtl", "ttb", "btu"],
    },
    { key: "defaultPage", label: "Default Page", type: "text" },
    {
      key: "defaultPlaybackSpeed",
      label: "Default Speed",
      type: "number",
      default: 1,
      min: 0.1,
      max: 10,
      step: 0.1,
    },
    {
      key: "duration_minutes",
      label: "Duration (min)",
      type: "number",
      default: 10,
      min: 0.1,
      max: 600,
      step: 0.1,
    },
    { type: "info", id: "pxPerSecInfo" },
    DIVIDER,
    {
      key: "target_pps",
      label: "Target px/sec",
      type: "number",
      default: 100,
      min: 1,
      max: 10_000,
      step: 1,
    },
    { type: "info", id: "neededWidthInfo" },
  ],
};

/**
 * Colours may carry a fourth pair of digits for opacity: the `33` of the playzone is 51 of 255, or
 * 20%. The playhead's position is a percentage, which saving divides by 100, so 50 becomes 0.5.
 * Friction has a narrow range with fine steps: 0.85 to 0.99 by 0.01 gives 15 positions.
 */
export const APPEARANCE: PreferenceTab = {
  label: "UI",
  rows: [
    { key: "playzoneColor", label: "Playzone", type: "color", default: "#00ff0033" },
    { key: "playheadColor", label: "Playhead", type: "color", default: "#ff0000" },
    {
      key: "playheadWidth",
      label: "Playhead Width",
      type: "number",
      default: 4,
      min: 1,
      max: 20,
      step: 1,
    },
    {
      key: "playheadVisibility",
      label: "Visibility",
      type: "select",
      default: "both",
      options: ["both", "playhead", "playzone", "none"],
    },
    {
      key: "playheadOffset",
      label: "Playhead Pos %",
      type: "range",
      default: 50,
      min: 10,
      max: 90,
      step: 1,
    },
    DIVIDER,
    {
      key: "touchSeekFriction",
      label: "Touch Friction",
      type: "range",
      default: 0.95,
      min: 0.85,
      max: 0.99,
      step: 0.01,
    },
    {
      key: "touchSeekStopThreshold",
      label: "Touch Stop",
      type: "number",
      default: 5,
      min: 1,
      max: 50,
      step: 1,
    },
    {
      key: "wheelSeekSensitivity",
      label: "Wheel Seek",
      type: "range",
      default: 1,
      min: 0.1,
      max: 5,
      step: 0.1,
    },
    DIVIDER,
    {
      key: "audioLatencyMs",
      label: "Audio Latency (ms)",
      type: "range",
      default: 0,
      min: 0,
      max: 300,
      step: 5,
    },
  ],
};

/**
 * The placeholder is only seen while the field is empty and is never its value, so an empty field
 * does not mean that this font was chosen.
 */
export const FONTS: PreferenceTab = {
  label: "Fonts",
  rows: [
    {
      key: "textFont",
      label: "text() font",
      type: "text",
      placeholder: "'IBM Plex Mono', monospace",
    },
    {
      type: "info",
      id: "textFontInfo",
      text: "CSS font-family used by text() cues unless a cue sets its own in style:. The font must be installed on each performer's machine.",
    },
  ],
};

/**
 * Here the key is made from the label: "Chat" becomes `liveConsoleChat`. Rewording a label
 * therefore changes the key as well, unlike in the other tabs, and a label with a space would give
 * a key with a space.
 */
export const CONSOLE: PreferenceTab = {
  label: "Console",
  rows: ["Target", "Buffers", "Editor", "Chat", "Monitor", "Output"].map((label) => ({
    key: `liveConsole${label}`,
    label,
    type: "checkbox",
    default: true,
  })),
};
