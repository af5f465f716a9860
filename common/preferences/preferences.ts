import { isRecord } from "../isRecord.ts";
import { PREFERENCES, type PreferenceRow } from "./rows.ts";

type Rows = typeof PREFERENCES;

export type PreferenceKey = {
  [K in keyof Rows]: Rows[K] extends { readonly isOfDevice: true } ? never : K;
}[keyof Rows];

/** A project's settings, each with a value that those who go by it can take. */
export type Preferences = { readonly [K in PreferenceKey]: ValueOf<Rows[K]> };

/** `preferences.json` as it was read: people and older versions have written it. What has no row here is kept. */
export type StoredPreferences = { readonly [K in PreferenceKey]?: unknown };

interface Values {
  switch: boolean;
  number: number;
  width: number | string;
  choice: string;
  color: string;
  text: string;
  names: readonly string[];
  textByName: Readonly<Record<string, string>>;
}

type Closed<Option> = { readonly options: readonly Option[]; readonly isLenient?: never };

type ValueOf<Row extends PreferenceRow> = Row extends Closed<infer Option> ? Option : Values[Row["kind"]];

export const PREFERENCE_KEYS = (Object.keys(PREFERENCES) as (keyof Rows)[]).filter(
  (key): key is PreferenceKey => !("isOfDevice" in PREFERENCES[key]),
);

/** The preferences of a project that sets none. */
export const DEFAULT_PREFERENCES = readPreferences({});

export function readPreferences(stored: StoredPreferences): Preferences {
  return Object.fromEntries(PREFERENCE_KEYS.map((key) => [key, readPreference(stored, key)])) as Preferences;
}

export function readPreference<Key extends PreferenceKey>(
  stored: StoredPreferences,
  key: Key,
): Preferences[Key] {
  // The one place where a row and its type meet.
  return (understand(PREFERENCES[key], stored[key]) ?? PREFERENCES[key].default) as Preferences[Key];
}

/** Whether what is stored there counts; else the default does. */
export function isUnderstood(stored: StoredPreferences, key: PreferenceKey): boolean {
  return understand(PREFERENCES[key], stored[key]) !== undefined;
}

function understand(row: PreferenceRow, value: unknown): unknown {
  if (value === undefined || value === null) return undefined;
  switch (row.kind) {
    case "switch":
      if (row.isLenient) return Boolean(value);
      return typeof value === "boolean" ? value : undefined;
    case "number": {
      const { above = Number.NEGATIVE_INFINITY, below = Number.POSITIVE_INFINITY } = row;
      const number = row.isLenient ? Number(value) : value;
      return typeof number === "number" && number > above && number < below ? number : undefined;
    }
    case "width":
      return (typeof value === "number" && value > 0) || isText(value) ? value : undefined;
    case "choice":
      return row.options.some((option) => option === value) || (row.isLenient && isText(value))
        ? value
        : undefined;
    case "names":
      return Array.isArray(value) ? value.filter((name) => typeof name === "string") : undefined;
    case "textByName":
      if (!isRecord(value)) return undefined;
      return Object.fromEntries(Object.entries(value).filter(([, text]) => typeof text === "string"));
    case "color":
      return isText(value) ? value : undefined;
    case "text":
      if (row.isLenient) return String(value);
      return typeof value === "string" ? value : undefined;
  }
}

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";
