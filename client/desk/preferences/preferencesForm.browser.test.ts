/*
 * Builds the real form in a browser page, types into its fields and checks what the returned
 * reader reports. Every test goes through `open`, which hands back that reader with helpers to
 * find and fill a field. The form remembers its values when it is built, so project and geometry
 * state must be set before `open`, and typing must follow it.
 */
import { afterEach, expect, test } from "vitest";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { buildPreferencesForm } from "./preferencesForm.ts";

afterEach(() => document.body.replaceChildren());

function open(stored: Readonly<Record<string, unknown>>) {
  const form = document.createElement("form");
  document.body.replaceChildren(form);
  const read = buildPreferencesForm(form, stored);
  // The `!` only quiets the compiler: a key without a field gives null here, and `type` then
  // throws.
  const field = (key: string) => form.querySelector<HTMLInputElement>(`#pref-${key}`)!;
  const type = (key: string, value: string) => {
    field(key).value = value;
    // Setting `value` from a script fires no event. The readouts listen on the form and not on the
    // field, so this one has to bubble.
    field(key).dispatchEvent(new Event("input", { bubbles: true }));
  };
  return { form, read, field, type };
}

test("a project without settings gets what the form shows, and this device's own stay out of the file", () => {
  // Set before `open`, because the title falls back on the project's name when nothing is stored.
  // The markup in it must come back as plain characters.
  project.currentProject = "<b>Tide</b>";
  const { changes, shown, local } = open({}).read();
  expect(changes).toEqual({});
  expect(shown).toMatchObject({
    projectTitle: "<b>Tide</b>",
    duration_minutes: 10,
    pinControls: true,
    darkMode: false,
    playzoneColor: "#00ff0033",
    playheadOffset: 50,
    liveConsoleChat: true,
    playbackClientNames: [],
  });
  expect(shown).not.toHaveProperty("networkSyncMode");
  expect(local).toEqual({ networkSyncMode: "full", viewSyncMode: "local" });
});

// Each case holds its name, what is stored, what is typed and the changes expected. An emptied
// duration reads as its default 10, which differs from the stored 20 and so counts as a change. A
// new colour keeps the old transparency: `#ff0000` typed over `#00ff0033` gives `#ff000033`.
// Stored values that no field can show are compared as their fields first showed them, so they
// stay out of the changes.
test.each([
  ["left alone", { darkMode: false, playzoneColor: "rgb(0 0 255 / 20%)", playheadBorder: "none" }, {}, {}],
  ["emptied", { duration_minutes: 20 }, { duration_minutes: "" }, { duration_minutes: 10 }],
  ["said for the first time", {}, { defaultPlaybackSpeed: "1.5" }, { defaultPlaybackSpeed: 1.5 }],
  ["a colour", { playheadColor: "red" }, { playheadColor: "#0000ff" }, { playheadColor: "#0000ff" }],
  [
    ...(["a colour that lets the score through", { playzoneColor: "#00ff0033" }] as const),
    ...([{ playzoneColor: "#ff0000" }, { playzoneColor: "#ff000033" }] as const),
  ],
  [
    "written by hand, as no field shows it",
    { playheadWidth: "0.5em", wheelSeekSensitivity: 8, audioLatencyMs: 12, scrollDirection: "up" },
    { duration_minutes: "3" },
    { duration_minutes: 3 },
  ],
])("%s", (_, stored, typed, changes) => {
  const { read, type } = open(stored);
  for (const [key, value] of Object.entries(typed)) type(key, value);
  expect(read().changes).toEqual(changes);
});

test("the composer reads how fast the score will go, while typing", () => {
  // Needed before `open`, as the readouts are first written while the form is built: 40960 ÷ 600 ×
  // 1 is 68.27, shown as 68.3.
  geometry.scoreWidth = 40_960;
  const { form, type } = open({});
  const says = (id: string) => form.querySelector(id)!.textContent;
  expect(says("#pxPerSecInfo")).toBe("Current: 40960 px ÷ 600s × 1 = 68.3 px/sec");
  expect(says("#neededWidthInfo")).toBe("Need: 100 px/sec × 600s ÷ 1 = 60000 px score");
  type("defaultPlaybackSpeed", "1.5");
  type("duration_minutes", "5");
  expect(says("#pxPerSecInfo")).toBe("Current: 40960 px ÷ 300s × 1.5 = 204.8 px/sec");
  expect(says("#neededWidthInfo")).toBe("Need: 100 px/sec × 300s ÷ 1.5 = 20000 px score");
});
