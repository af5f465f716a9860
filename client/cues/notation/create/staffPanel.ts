import { choice } from "../edit/notePanel.ts";
import type { WrittenNotation } from "../savedEdits.ts";

/** What a performer chooses of a new notation, and can change later. */
export interface StaffSettings {
  /** The clefs of its staves, from top to bottom. */
  readonly clefs: string;
  readonly keysig: string;
  /** Its size as a multiple of the usual one in this drawing. */
  readonly size: string;
}

export const NEW_STAFF: StaffSettings = { clefs: "treble", keysig: "", size: "1.0" };

const STAVES: Readonly<Record<string, string>> = {
  treble: "Treble",
  treble8: "Treble, an octave lower",
  bass: "Bass",
  alto: "Alto",
  tenor: "Tenor",
  percussion: "Percussion",
  "treble bass": "Piano",
  "treble bass bass": "Organ",
  "treble treble alto bass": "String quartet",
  "treble treble treble8 bass": "Choir",
};
const KEYS = {
  "": "None",
  ...Object.fromEntries([1, 2, 3, 4, 5, 6, 7].map((count) => [`${count}#`, `${count} ♯`])),
  ...Object.fromEntries([1, 2, 3, 4, 5, 6, 7].map((count) => [`${count}b`, `${count} ♭`])),
};
const SIZES = { "0.6": "Small", "1.0": "Normal", "1.6": "Large" };

const staffCount = (clefs: string) => clefs.split(" ").length;

/** A form for the staves to be written next, or for those that stand. Every change counts at once. */
export function buildStaffPanel(
  settings: StaffSettings,
  answer: {
    onChange(settings: StaffSettings): void;
    onClose(): void;
    /** Left out for staves that are not written yet. */
    readonly onDelete?: () => void;
  },
): HTMLFormElement {
  const panel = document.createElement("form");
  panel.className = "vlm-popup notation-panel";
  panel.setAttribute("aria-label", "Staff");
  const { onDelete } = answer;
  // What stands keeps its staves, and the notes on them.
  const staves = Object.entries(STAVES).filter(
    ([clefs]) => !onDelete || staffCount(clefs) === staffCount(settings.clefs),
  );
  panel.innerHTML = `
    <header class="vlm-dialog-header">
      <h2 class="vlm-dialog-title">${onDelete ? "Staff" : "New staff"}</h2>
      <button class="vlm-dialog-close" type="button" aria-label="Close">×</button>
    </header>
    <div class="vlm-dialog-body">
      <label class="vlm-dialog-row">Staff ${choice("clefs", Object.fromEntries(staves))}</label>
      <label class="vlm-dialog-row">Key signature ${choice("keysig", KEYS)}</label>
      <label class="vlm-dialog-row">Size ${choice("size", SIZES)}</label>
      ${
        onDelete
          ? '<button class="button notation-delete" type="button">Delete staff</button>'
          : "<p>Tap the score to put a staff there, and the staff to write notes. A clef moves its staff.</p>"
      }
    </div>`;
  for (const field of panel.querySelectorAll("select")) {
    field.value = settings[field.name as keyof StaffSettings];
    field.addEventListener("change", () => answer.onChange(read(panel)));
  }
  panel.querySelector(".vlm-dialog-close")?.addEventListener("click", answer.onClose);
  panel.querySelector(".notation-delete")?.addEventListener("click", () => onDelete?.());
  panel.addEventListener("submit", (event) => event.preventDefault());
  return panel;
}

/** The usual height of a written staff, as a share of the drawing's shorter side. */
const USUAL_STAFF = 1 / 15;

export function usualStaffHeight(drawing: SVGSVGElement | null): number {
  const { width, height } = drawing?.viewBox.baseVal ?? new DOMRect();
  return Math.min(width, height) * USUAL_STAFF || 40;
}

export function settingsOfStaff(
  { staves, keysig, staffHeight }: WrittenNotation,
  usualHeight: number,
): StaffSettings {
  const off = (size: string) => Math.abs(Math.log(staffHeight / usualHeight / Number(size)));
  const [size = NEW_STAFF.size] = Object.keys(SIZES).toSorted((one, other) => off(one) - off(other));
  return { clefs: staves.map(({ clef }) => clef).join(" "), keysig, size };
}

export function withStaffSettings(
  written: WrittenNotation,
  { clefs, keysig, size }: StaffSettings,
  usualHeight: number,
): WrittenNotation {
  const names = clefs.split(" ");
  const staves = written.staves.map((stave, i) => ({ ...stave, clef: names[i] ?? stave.clef }));
  return { ...written, keysig, staffHeight: usualHeight * Number(size), staves };
}

function read(panel: HTMLFormElement): StaffSettings {
  const data = new FormData(panel);
  const text = (name: keyof StaffSettings) => String(data.get(name) ?? "");
  return { clefs: text("clefs"), keysig: text("keysig"), size: text("size") };
}
