import type { StoredPreferences } from "../../../common/preferences/preferences.ts";
import {
  CONSOLE,
  type DialogRow,
  type DialogTab,
  FONTS,
  LOOK,
  PLAYING,
  PROJECT,
} from "../../../common/preferences/rows.ts";
import { roomSettings } from "../../core/room.ts";
import { buildLayerFilterSection, wireLayerFilterUI } from "../../score/layerFilter.ts";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { makeTabs } from "../../ui/tabs.ts";
import {
  buildClientNamesSection,
  saveClientNamesFromForm,
  wireClientNamesUI,
} from "../clientNamesSection.ts";
import { type FieldValue, type ShownField, showField } from "./fields.ts";
import { describeNeededWidth, describeRate } from "./scoreLength.ts";

/** What a save is to do. */
export interface EditedPreferences {
  /** Those that somebody has changed. The file may hold what no field can show. */
  readonly changes: StoredPreferences;
  /** All of them, for what the file lacks. */
  readonly shown: StoredPreferences;
  /** This device's own. */
  readonly local: Readonly<Record<string, FieldValue>>;
}

/** Fills the dialog with what the project's file holds. The answer tells what has become of it. */
export function buildPreferencesForm(
  form: HTMLFormElement,
  stored: StoredPreferences,
): () => EditedPreferences {
  const fields: Field[] = [];

  function showRow([key, row]: [string, DialogRow]): HTMLElement[] {
    const field = showField(key, row, shownValue(key, row, stored));
    fields.push({ key, isOfDevice: isOfDevice(row), read: field.read });
    const readout = READOUTS[key];
    return [
      ...(row.beginsGroup ? [element("hr")] : []),
      field.row,
      ...(row.help ? [hint(`${key}Info`, row.help)] : []),
      ...(readout ? [hint(readout)] : []),
    ];
  }

  const sheet = (name: string, rows: DialogTab) => ({
    name,
    content: [element("div", { class: "pref-fields" }, ...Object.entries(rows).flatMap(showRow))],
  });
  const { playbackClientNames: names } = stored;
  const { bar, panels } = makeTabs("preferences", [
    sheet("Project", PROJECT),
    sheet("Playing", PLAYING),
    sheet("UI", LOOK),
    sheet("Fonts", FONTS),
    { name: "Parts", content: [buildLayerFilterSection()] },
    { name: "Clients", content: [buildClientNamesSection(Array.isArray(names) ? names.map(String) : [])] },
    sheet("Console", CONSOLE),
  ]);
  form.replaceChildren(bar, ...panels);
  wireReadouts(form);
  wireLayerFilterUI(form);
  wireClientNamesUI(form);

  const inFile = (): StoredPreferences => {
    const clientNames = saveClientNamesFromForm(form);
    return {
      ...valuesOf(fields.filter((field) => !field.isOfDevice)),
      ...(clientNames && { playbackClientNames: clientNames }),
    };
  };
  const before: Readonly<Record<string, unknown>> = inFile();

  return () => {
    const shown = inFile();
    const changed = Object.entries(shown).filter(([key, value]) => !isSame(value, before[key]));
    return {
      changes: Object.fromEntries(changed),
      shown,
      local: valuesOf(fields.filter((field) => field.isOfDevice)),
    };
  };
}

interface Field {
  readonly key: string;
  readonly isOfDevice: boolean;
  readonly read: ShownField["read"];
}

const valuesOf = (fields: readonly Field[]) =>
  Object.fromEntries(fields.map(({ key, read }): [string, FieldValue] => [key, read()]));

/** What a project has stored is shown as its field takes it, also where it is not understood. */
function shownValue(key: string, row: DialogRow, stored: StoredPreferences): unknown {
  const values = isOfDevice(row) ? roomSettings : stored;
  const value = new Map<string, unknown>(Object.entries(values)).get(key);
  return value ?? (key === "projectTitle" ? project.currentProject : undefined);
}

const isOfDevice = (row: DialogRow) => row.kind === "choice" && row.isOfDevice === true;

const hint = (id: string, text = "") => element("p", { id, class: "vlm-dialog-hint" }, text);

/** The ids of the hints below some fields: what these make of the score. */
const READOUTS: Readonly<Record<string, string>> = {
  duration_minutes: "pxPerSecInfo",
  target_pps: "neededWidthInfo",
};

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

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
