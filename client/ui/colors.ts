/** Colours are "#rrggbb". What does not read as one is left as it is. */
export interface PresetColor {
  readonly hex: string;
  readonly label: string;
}

/** Pale colours: the score can be read through them. */
const MARKER_COLORS = {
  paleRed: { hex: "#ff9999", label: "Red" },
  paleBlue: { hex: "#99c2ff", label: "Blue" },
  paleGreen: { hex: "#99e699", label: "Green" },
  paleYellow: { hex: "#ffeb99", label: "Yellow" },
  palePurple: { hex: "#d9b3ff", label: "Purple" },
  paleOrange: { hex: "#ffcc99", label: "Orange" },
} as const satisfies Record<string, PresetColor>;

/** Bright colours, for ink. */
const DRAWING_COLORS = {
  white: { hex: "#ffffff", label: "White" },
  red: { hex: "#ff4444", label: "Red" },
  blue: { hex: "#44aaff", label: "Blue" },
  green: { hex: "#44ff88", label: "Green" },
  yellow: { hex: "#ffcc00", label: "Yellow" },
  pink: { hex: "#ff88ff", label: "Pink" },
  grey: { hex: "#888888", label: "Grey" },
} as const satisfies Record<string, PresetColor>;

export const DEFAULT_MARKER_COLOR = MARKER_COLORS.paleRed.hex;
export const DEFAULT_DRAWING_COLOR = DRAWING_COLORS.blue.hex;

export const getPresetColors = (): PresetColor[] => Object.values(MARKER_COLORS);
export const getDrawingPresetColors = (): PresetColor[] => Object.values(DRAWING_COLORS);

interface Rgb {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

/** Null for anything but six hexadecimal digits, with or without "#". */
export function hexToRgb(hex: string): Rgb | null {
  const digits = /^#?([0-9a-f]{6})$/i.exec(hex)?.[1];
  if (!digits) return null;
  const all = Number.parseInt(digits, 16);
  return { r: all >> 16, g: (all >> 8) & 255, b: all & 255 };
}

export function rgbToHex(r: number, g: number, b: number): string {
  return `#${[r, g, b].map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`;
}

export function darkenColor(hex: string, amount = 0.2): string {
  const rgb = hexToRgb(hex);
  if (!rgb) return hex;
  const light = 1 - amount;
  return rgbToHex(rgb.r * light, rgb.g * light, rgb.b * light);
}

function isLightColor(hex: string): boolean {
  const rgb = hexToRgb(hex);
  return !rgb || (0.299 * rgb.r + 0.587 * rgb.g + 0.114 * rgb.b) / 255 > 0.5;
}

export function getContrastTextColor(background: string): "#000000" | "#ffffff" {
  return isLightColor(background) ? "#000000" : "#ffffff";
}

/** A colour that is darker than this can hardly be seen on black. */
const DARKEST = 0.35;

/**
 * What dark mode, which inverts the page, shows in this colour, or as near to it as an inverted page comes: its yellow
 * is golden. A dark colour is left to become light, as the notes do.
 */
export function colorBeforeDarkMode(hex: string): string {
  const rgb = hexToRgb(hex);
  if (!rgb) return hex;
  // How light the colour is, by the weights of the CSS filter "hue-rotate".
  const light = (0.213 * rgb.r + 0.715 * rgb.g + 0.072 * rgb.b) / 255;
  if (light < DARKEST) return hex;
  const faintest = Math.min(rgb.r, rgb.g, rgb.b) / 255;
  // What is bright and rich at once is out of reach. It gives up some of both.
  const dim = Math.max(1, 2 * light - faintest) ** -0.4;
  const rich = Math.min(1, (1 - light * dim) / ((light - faintest) * dim) || 1);
  const invert = (channel: number) =>
    Math.max(0, Math.min(255, 255 * (1 - light * dim) + rich * dim * (channel - 255 * light)));
  return rgbToHex(invert(rgb.r), invert(rgb.g), invert(rgb.b));
}

/** For what people have chosen a colour for: the style sheet shows it by this in the dark. */
export function keepColorInDark(element: HTMLElement | SVGElement, hex: string): void {
  element.style.setProperty("--before-dark-mode", colorBeforeDarkMode(hex));
}

/** What the style sheet needs of a marker's colour. */
function getMarkerColorStyles(hex: string): Readonly<Record<`--marker-${string}`, string>> {
  return {
    "--marker-color": hex,
    "--marker-color-dark": darkenColor(hex, 0.15),
    "--marker-text-color": getContrastTextColor(hex),
    "--marker-color-alpha": `${hex}cc`,
    "--marker-color-line": `${hex}80`,
  };
}

export function applyMarkerColor(element: HTMLElement, hex: string): void {
  for (const [name, value] of Object.entries(getMarkerColorStyles(hex)))
    element.style.setProperty(name, value);
  keepColorInDark(element, hex);
}
