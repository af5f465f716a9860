/*
 * Builds a group of colour swatches with an optional field for any other colour, and keeps one
 * choice among them. A click or an input goes through pick, which updates the marks by show and
 * then calls onChange; setColor goes to show alone, so a caller can set the colour without hearing
 * its own change back.
 */
import { DEFAULT_MARKER_COLOR, getPresetColors, keepColorInDark, type PresetColor } from "./colors.ts";
import { element } from "./element.ts";

export interface ColorPickerOptions {
  readonly currentColor?: string;
  /** Called as the performer picks a colour, also while they look for one. */
  readonly onChange?: (hex: string) => void;
  /** Whether there is a field for any other colour. */
  readonly showCustom?: boolean;
  /** Without a heading, and small. */
  readonly compact?: boolean;
  readonly presets?: readonly PresetColor[];
}

export interface ColorPicker {
  readonly picker: HTMLElement;
  getColor(): string;
  /** Shows a colour as chosen; nobody is told. */
  setColor(hex: string): void;
}

export function createColorPicker({
  currentColor = DEFAULT_MARKER_COLOR,
  onChange = () => {},
  showCustom = true,
  compact = false,
  presets = getPresetColors(),
}: ColorPickerOptions = {}): ColorPicker {
  let chosen = currentColor;
  // Keys are in lower case so that "#FF9999" finds "#ff9999". Of two presets with the same colour,
  // the later one stays.
  const swatches = new Map(presets.map(({ hex, label }) => [hex.toLowerCase(), swatchOf(hex, label)]));
  const custom = element("input", {
    type: "color",
    class: "vlm-color-custom-input",
    title: "Custom color",
    "aria-label": "Custom color",
  });

  // Without a second argument the swatch is looked up by colour; an explicit null skips the lookup
  // and marks the custom field.
  function show(hex: string, swatch: HTMLElement | null = swatches.get(hex.toLowerCase()) ?? null): void {
    chosen = hex;
    if (!swatch) custom.value = hex;
    custom.classList.toggle("selected", !swatch);
    for (const other of swatches.values()) {
      other.classList.toggle("selected", other === swatch);
      other.setAttribute("aria-pressed", String(other === swatch));
    }
  }

  function pick(hex: string, swatch: HTMLElement | null): void {
    show(hex, swatch);
    onChange(hex);
  }

  for (const [hex, swatch] of swatches) swatch.addEventListener("click", () => pick(hex, swatch));
  // Null keeps the mark on the field even when the colour passes through that of a preset, so it
  // does not jump to a swatch while somebody is still choosing.
  custom.addEventListener("input", () => pick(custom.value, null));
  // show leaves the field alone when a swatch matches, so it gets its starting colour here.
  custom.value = currentColor;
  show(currentColor);

  const row = element("div", { class: "vlm-color-picker-swatches" }, ...swatches.values());
  if (showCustom) row.append(element("div", { class: "vlm-color-custom-wrapper" }, custom));
  const picker = element("div", {
    class: `vlm-color-picker${compact ? " vlm-color-picker-compact" : ""}`,
    role: "group",
    "aria-label": "Color",
  });
  if (!compact) picker.append(element("div", { class: "vlm-color-picker-label" }, "Color"));
  picker.append(row);
  // The wrapper keeps the second parameter of show out of callers' reach.
  return { picker, getColor: () => chosen, setColor: (hex) => show(hex) };
}

function swatchOf(hex: string, label: string): HTMLButtonElement {
  const swatch = element("button", {
    type: "button",
    class: "vlm-color-swatch",
    title: label,
    "aria-label": label,
    "data-color": hex,
  });
  swatch.style.backgroundColor = hex;
  keepColorInDark(swatch, hex);
  return swatch;
}
