/*
 * Builds the form with a note's settings, places it beside the note and turns its fields back into
 * a `NoteSettings`. The field names are the keys of that type, which is how `fill` and `read` find
 * their values, so a renamed field needs the same change there. Any change in the form makes
 * `read` collect all settings anew and hands them to `onChange` as a whole. `choice` and
 * `signChoice` only produce markup for the template.
 */
import { GLYPHS, type GlyphName, UNITS_PER_SPACE } from "../engraving/glyphs.ts";
import { ARTICULATIONS, DYNAMICS, NOTEHEADS } from "../engraving/marks.ts";
import type { NoteSettings } from "./noteSettings.ts";

/** A form with the settings of one note. Every change counts at once. */
export function buildNotePanel(
  { title, isLast }: { readonly title: string; readonly isLast: boolean },
  settings: NoteSettings,
  answer: { onChange(settings: NoteSettings): void; onClose(): void },
): HTMLFormElement {
  const panel = document.createElement("form");
  panel.className = "vlm-popup notation-panel";
  panel.setAttribute("aria-label", "Note");
  const articulations = [...ARTICULATIONS].map(([name, { above }]) => [name, above] as const);
  panel.innerHTML = `
    <header class="vlm-dialog-header">
      <h2 class="vlm-dialog-title"></h2>
      <button class="vlm-dialog-close" type="button" aria-label="Close">×</button>
    </header>
    <div class="vlm-dialog-body">
      ${signChoice("Notehead", "radio", "notehead", [...NOTEHEADS])}
      ${signChoice("Articulation", "checkbox", "articulations", articulations)}
      <label class="vlm-dialog-row">Dynamic
        <input name="dynamic" list="notation-dynamics" autocomplete="off" /></label>
      <datalist id="notation-dynamics">${[...DYNAMICS.keys()].map((name) => `<option>${name}</option>`).join("")}</datalist>
      <label class="vlm-dialog-row">Gliss to the next note
        ${choice("gliss", { "": "None", straight: "Straight", dashed: "Dashed", wavy: "Wavy" })}</label>
      <label class="vlm-dialog-row">Sound file <input name="sample" autocomplete="off" /></label>
      <label class="vlm-dialog-row">Plays when touched <input name="click" type="checkbox" /></label>
      <label class="vlm-dialog-row">Plays at the playhead <input name="playhead" type="checkbox" /></label>
      <fieldset><legend>Line after the last note</legend>
        <label class="vlm-dialog-row">Length <input name="extent" type="number" min="0" step="10" /></label>
        <label class="vlm-dialog-row">Look
          ${choice("extentStyle", { block: "Bar", line: "Line", dashed: "Dashed line", arrow: "Arrow" })}</label>
      </fieldset>
    </div>`;
  // Set as text because the title comes from the notation's pitches, and the template would parse
  // it as markup.
  panel.querySelector("h2")!.textContent = title;
  fill(panel, settings);
  // Form data leaves out disabled fields, so for the last note `read` answers an empty gliss.
  panel.querySelector<HTMLSelectElement>("[name=gliss]")!.disabled = isLast;
  // The first button in the form is the close button of the header, so no other may be put before
  // it in the template.
  panel.querySelector("button")!.addEventListener("click", answer.onClose);
  panel.addEventListener("change", () => answer.onChange(read(panel)));
  // Enter in a text field would otherwise submit the form and load a page.
  panel.addEventListener("submit", (event) => event.preventDefault());
  return panel;
}

/** Opens a panel beside what it is about; on a phone, above or below. */
export function openBeside(panel: HTMLElement, subject: Element | null | undefined): void {
  // The panel has to be in the document before its width can be measured.
  document.body.append(panel);
  const { left, right, top } = subject?.getBoundingClientRect() ?? new DOMRect();
  const width = panel.offsetWidth;
  // How far a panel at the left or right edge of the window would reach over the note. In a window
  // of 1000 with a panel of 300, a note from 800 to 820 gives -500 and 120: the right side would
  // cover it and the left would not, so the panel goes aside. On a tie it stays.
  const [coveredLeft, coveredRight] = [width - left, right - (innerWidth - width)];
  panel.classList.toggle("notation-panel--aside", coveredRight > Math.max(0, coveredLeft));
  panel.classList.toggle("notation-panel--above", top > innerHeight / 2);
}

export function choice(name: string, labels: Readonly<Record<string, string>>): string {
  const options = Object.entries(labels).map(
    ([value, label]) => `<option value="${value}">${label}</option>`,
  );
  return `<select name="${name}">${options.join("")}</select>`;
}

/** Signs to choose from, as they stand in the score. */
export function signChoice(
  title: string,
  type: "radio" | "checkbox",
  name: string,
  signs: readonly (readonly [value: string, glyph: GlyphName])[],
): string {
  // Values and titles go into the markup unescaped, here as in `choice`, so pass only fixed names
  // or numbers.
  const choices = signs.map(
    ([value, glyph]) =>
      `<label title="${value}"><input type="${type}" name="${name}" value="${value}" aria-label="${value}" />${picture(glyph)}</label>`,
  );
  return `<fieldset class="notation-signs"><legend>${title}</legend>${choices.join("")}</fieldset>`;
}

function picture(glyph: GlyphName): string {
  const { box, path } = GLYPHS[glyph];
  const [left, top, right, bottom] = box.map((length) => length * UNITS_PER_SPACE) as [
    number,
    number,
    number,
    number,
  ];
  // Every picture shows a square of 2.6 staff spaces, so the signs keep their relative sizes. The
  // square is centred on the glyph's box: one from 0 to 1.2 spaces across starts at (0 + 1.2 -
  // 2.6) / 2 = -0.7.
  const size = 2.6 * UNITS_PER_SPACE;
  const corner = [(left + right - size) / 2, (top + bottom - size) / 2];
  return `<svg viewBox="${corner.join(" ")} ${size} ${size}" aria-hidden="true"><path d="${path}"/></svg>`;
}

function fill(panel: HTMLFormElement, settings: NoteSettings): void {
  for (const field of panel.elements) {
    // The form's elements include its buttons and fieldsets, which hold no setting.
    if (!(field instanceof HTMLInputElement || field instanceof HTMLSelectElement)) continue;
    const value = settings[field.name as keyof NoteSettings];
    if (field instanceof HTMLInputElement && ["radio", "checkbox"].includes(field.type)) {
      // A boolean belongs to a single checkbox. Otherwise the field is one of a group, and `flat`
      // lets a lone notehead and a list of articulations be searched alike.
      field.checked = typeof value === "boolean" ? value : [value].flat().includes(field.value);
    } else {
      field.value = String(value);
    }
  }
}

/**
 * Form data names a checkbox only when it is checked, so `has` is the answer for the switches.
 * Numbers stay text, and a field without an entry gives an empty string.
 */
function read(panel: HTMLFormElement): NoteSettings {
  const data = new FormData(panel);
  const text = (name: keyof NoteSettings) => String(data.get(name) ?? "").trim();
  return {
    notehead: text("notehead"),
    articulations: data.getAll("articulations").map(String),
    dynamic: text("dynamic"),
    gliss: text("gliss"),
    sample: text("sample"),
    click: data.has("click"),
    playhead: data.has("playhead"),
    extent: text("extent"),
    extentStyle: text("extentStyle"),
  };
}
