import { roomSettings } from "../../core/room.ts";
import { buildLayerFilterSection, wireLayerFilterUI } from "../../score/layerFilter.ts";
import { geometry } from "../../state/geometry.ts";
import { type ProjectPreferences, project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { makeTabs } from "../../ui/tabs.ts";
import {
  buildClientNamesSection,
  saveClientNamesFromForm,
  wireClientNamesUI,
} from "../clientNamesSection.ts";
import { type FieldValue, type ShownField, showField } from "./fields.ts";
import { describeNeededWidth, describeRate } from "./scoreLength.ts";
import {
  APPEARANCE,
  CONSOLE,
  FONTS,
  PROJECT,
  type PreferenceField,
  type PreferenceRow,
  type PreferenceTab,
  SETTINGS,
} from "./tabs.ts";

/** What a save is to do. */
export interface EditedPreferences {
  /** Those that the form now shows otherwise than the file had them. */
  readonly changes: ProjectPreferences;
  /** All of them, for what the file lacks. */
  readonly shown: ProjectPreferences;
  /** This device's own. */
  readonly local: Readonly<Record<string, FieldValue>>;
}

/** Fills the dialog with what the project's file holds. The answer tells what has become of it. */
export function buildPreferencesForm(
  form: HTMLFormElement,
  stored: ProjectPreferences,
): () => EditedPreferences {
  const fields = new Map<PreferenceField, ShownField>();
  const names = stored["playbackClientNames"];

  function showRow(row: PreferenceRow): HTMLElement {
    if (row.type === "divider") return element("hr");
    if (row.type === "info") return element("p", { id: row.id, class: "vlm-dialog-hint" }, row.text ?? "");
    const field = showField(row, shownValue(row, stored));
    fields.set(row, field);
    return field.row;
  }

  const sheet = ({ label, rows }: PreferenceTab) => ({
    name: label,
    content: [element("div", { class: "pref-fields" }, ...rows.map(showRow))],
  });
  const { bar, panels } = makeTabs("preferences", [
    ...[PROJECT, SETTINGS, APPEARANCE, FONTS].map(sheet),
    { name: "Parts", content: [buildLayerFilterSection()] },
    { name: "Clients", content: [buildClientNamesSection(Array.isArray(names) ? names.map(String) : [])] },
    sheet(CONSOLE),
  ]);
  form.replaceChildren(bar, ...panels);
  wireReadouts(form);
  wireLayerFilterUI(form);
  wireClientNamesUI(form);

  const inFile = (): ProjectPreferences => {
    const clientNames = saveClientNamesFromForm(form);
    return {
      ...valuesOf([...fields].filter(([field]) => !isLocal(field))),
      ...(clientNames && { playbackClientNames: clientNames }),
    };
  };
  const before = { ...inFile(), ...stored };

  return () => {
    const shown = inFile();
    const changed = Object.entries(shown).filter(([key, value]) => !isSame(value, before[key]));
    return {
      changes: Object.fromEntries(changed),
      shown,
      local: valuesOf([...fields].filter(([field]) => isLocal(field))),
    };
  };
}

const valuesOf = (fields: readonly (readonly [PreferenceField, ShownField])[]) =>
  Object.fromEntries(fields.map(([{ key }, { read }]): [string, FieldValue] => [key, read()]));

function shownValue(field: PreferenceField, stored: ProjectPreferences): unknown {
  if (isLocal(field)) return new Map<string, string>(Object.entries(roomSettings)).get(field.key);
  return stored[field.key] ?? (field.key === "projectTitle" ? project.currentProject : undefined);
}

/** Says what a length and a speed make of the score, as they are typed. */
function wireReadouts(form: HTMLFormElement): void {
  const typed = (key: string) => Number(form.querySelector<HTMLInputElement>(`#pref-${key}`)?.value);
  const show = () => {
    const length = {
      minutes: typed("duration_minutes") || 10,
      speed: typed("defaultPlaybackSpeed") || 1,
      scoreWidth: geometry.scoreWidth,
      targetRate: typed("target_pps") || 100,
    };
    form.querySelector("#pxPerSecInfo")?.replaceChildren(describeRate(length));
    form.querySelector("#neededWidthInfo")?.replaceChildren(describeNeededWidth(length));
  };
  form.addEventListener("input", show);
  show();
}

const isLocal = (field: PreferenceField) => field.type === "select" && field.local === true;

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
