/**
 * All that a project's `preferences.json` can say, a row each. The type of the preferences, the dialog, the reading of
 * a file and the default of everyone who goes by one come from here.
 */
export type PreferenceRow = PreferenceValue & {
  /** What the dialog says beside it. */
  readonly label?: string;
  /** What it says below. */
  readonly help?: string;
  /** A line parts it from the one above. */
  readonly beginsGroup?: true;
  /** Also counts as another type: "3" in quotes is 3, and 1 switches on. All else of a wrong type is as if not there. */
  readonly isLenient?: true;
};

type PreferenceValue =
  | { readonly kind: "switch"; readonly default: boolean }
  | (Range & { readonly kind: "number"; readonly default: number })
  /** Pixels, or any width that style sheets know. */
  | (Range & { readonly kind: "width"; readonly default: number | string })
  | {
      readonly kind: "choice";
      readonly default: string;
      readonly options: readonly string[];
      /** Belongs to this device, and never to the file. */
      readonly isOfDevice?: true;
    }
  | { readonly kind: "color"; readonly default: string }
  | { readonly kind: "text"; readonly default: string; readonly placeholder?: string }
  | { readonly kind: "names"; readonly default: readonly string[] }
  | { readonly kind: "textByName"; readonly default: Readonly<Record<string, string>> };

/** The dialog offers `min` to `max`. A file may go further, as long as it stays between `above` and `below`. */
interface Range {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly above?: number;
  readonly below?: number;
  readonly isSlider?: true;
}

type Rows = Readonly<Record<string, PreferenceRow>>;
/** What the dialog can show. */
export type DialogRow = Exclude<PreferenceRow, { readonly kind: "names" | "textByName" }> & {
  readonly label: string;
};
/** Of one tab of the dialog, in its order. */
export type DialogTab = Readonly<Record<string, DialogRow>>;

export const PROJECT = {
  projectTitle: { kind: "text", label: "Title", default: "", isLenient: true },
  projectAuthor: { kind: "text", label: "Author", default: "", isLenient: true },
  projectDescription: { kind: "text", label: "Description", default: "", isLenient: true },
} as const satisfies DialogTab;

export const PLAYING = {
  darkMode: { kind: "switch", label: "Dark Mode", default: false },
  loopPlayback: { kind: "switch", label: "Loop", default: false, isLenient: true },
  pinControls: { kind: "switch", label: "Pin Transport", default: true },
  pinTopbar: { kind: "switch", label: "Pin Top Bar", default: true },
  showGestureZones: { kind: "switch", label: "Gesture Zones", default: false },
  touchPanSingleFinger: { kind: "switch", label: "Single-finger pan when zoomed", default: false },
  showScoreOverview: { kind: "switch", label: "Score Overview", default: false },
  scoreOverviewLive: {
    kind: "switch",
    label: "Score Overview shows animations (costs frame rate)",
    default: false,
  },
  oscOutput: { kind: "switch", label: "OSC Output", default: true },
  requireAudioUnlock: { kind: "switch", label: "Require Audio Unlock", default: false },
  networkSyncMode: {
    kind: "choice",
    label: "Network Sync",
    default: "full",
    options: ["full", "disabled"],
    isOfDevice: true,
    beginsGroup: true,
  },
  viewSyncMode: {
    kind: "choice",
    label: "View Sync",
    default: "local",
    options: ["local", "broadcast", "receive"],
    isOfDevice: true,
  },
  /** Any other text opens the score as well. */
  defaultViewMode: {
    kind: "choice",
    label: "Default View",
    default: "hybrid",
    options: ["hybrid", "scroll", "page"],
    isLenient: true,
  },
  scrollDirection: {
    kind: "choice",
    label: "Scroll Direction",
    default: "auto",
    options: ["auto", "ltr", "rtl", "ttb", "btu"],
  },
  defaultPage: { kind: "text", label: "Default Page", default: "" },
  defaultPlaybackSpeed: {
    kind: "number",
    label: "Default Speed",
    default: 1,
    min: 0.1,
    max: 10,
    step: 0.1,
    above: 0,
    isLenient: true,
  },
  duration_minutes: {
    kind: "number",
    label: "Duration (min)",
    default: 10,
    min: 0.1,
    max: 600,
    step: 0.1,
    above: 0,
    isLenient: true,
  },
  /** For the composer's arithmetic alone. World units per second. */
  target_pps: {
    kind: "number",
    label: "Target px/sec",
    default: 100,
    min: 1,
    max: 10_000,
    step: 1,
    beginsGroup: true,
  },
} as const satisfies DialogTab;

export const LOOK = {
  playzoneColor: { kind: "color", label: "Playzone", default: "#00ff0033" },
  playheadColor: { kind: "color", label: "Playhead", default: "#ff0000" },
  playheadWidth: { kind: "width", label: "Playhead Width", default: 4, min: 1, max: 20, step: 1 },
  playheadVisibility: {
    kind: "choice",
    label: "Visibility",
    default: "both",
    options: ["both", "playhead", "playzone", "none"],
  },
  /** Percent of the window. */
  playheadOffset: {
    kind: "number",
    label: "Playhead Pos %",
    default: 50,
    min: 10,
    max: 90,
    step: 1,
    isSlider: true,
  },
  /** Share of its speed that a gliding score keeps every 16 ms. */
  touchSeekFriction: {
    kind: "number",
    label: "Touch Friction",
    default: 0.95,
    min: 0.85,
    max: 0.99,
    step: 0.01,
    above: 0,
    below: 1,
    isSlider: true,
    beginsGroup: true,
  },
  /** World units per second below which it stands still. */
  touchSeekStopThreshold: {
    kind: "number",
    label: "Touch Stop",
    default: 5,
    min: 1,
    max: 50,
    step: 1,
    above: 0,
  },
  /** Factor on the way that a turn of the wheel takes the score. */
  wheelSeekSensitivity: {
    kind: "number",
    label: "Wheel Seek",
    default: 1,
    min: 0.1,
    max: 5,
    step: 0.1,
    above: 0,
    isSlider: true,
  },
  audioLatencyMs: {
    kind: "number",
    label: "Audio Latency (ms)",
    default: 0,
    min: 0,
    max: 300,
    step: 5,
    isLenient: true,
    isSlider: true,
    beginsGroup: true,
  },
} as const satisfies DialogTab;

export const FONTS = {
  textFont: {
    kind: "text",
    label: "text() font",
    default: "",
    placeholder: "'IBM Plex Mono', monospace",
    help: "CSS font-family used by text() cues unless a cue sets its own in style:. The font must be installed on each performer's machine.",
  },
} as const satisfies DialogTab;

/** Which parts of the live console show. */
export const CONSOLE = {
  liveConsoleTarget: { kind: "switch", label: "Target", default: true },
  liveConsoleBuffers: { kind: "switch", label: "Buffers", default: true },
  liveConsoleEditor: { kind: "switch", label: "Editor", default: true },
  liveConsoleChat: { kind: "switch", label: "Chat", default: true },
  liveConsoleMonitor: { kind: "switch", label: "Monitor", default: true },
  liveConsoleOutput: { kind: "switch", label: "Output", default: true },
} as const satisfies DialogTab;

/** These have no row in the dialog. */
const WRITTEN_BY_HAND = {
  /** Players that cues can be meant for. The dialog has a tab of its own for them. */
  playbackClientNames: { kind: "names", default: [] },
  /** The layer of the score that each performer reads. */
  partsByClient: { kind: "textByName", default: {} },
  /** Another name of `defaultPage`, which counts first. */
  startPage: { kind: "text", default: "" },
  /** What is seen of OSC beside the elements that send it. */
  overlayMode: { kind: "choice", default: "addr", options: ["addr", "vals", "off"] },
  /** A border of style sheets, on the right of the line. */
  playheadBorder: { kind: "text", default: "" },
  /** Where the menu of demos lists it. */
  demoCategory: { kind: "text", default: "" },
  /** Nothing goes by these two but scripts of projects. */
  audioSync: { kind: "switch", default: false, isLenient: true },
  scrollLeadIn: { kind: "switch", default: true },
} as const satisfies Rows;

export const PREFERENCES = { ...PROJECT, ...PLAYING, ...LOOK, ...FONTS, ...CONSOLE, ...WRITTEN_BY_HAND };
