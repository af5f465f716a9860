import { expect, test } from "vitest";
import { nameOnDisk, whyNoNewName } from "./projectName.ts";

test.each(["Was nun?", "Studie II.", "con", "AUX.2", "a:b", " Tide", "Tide ", "Ti\nde"])(
  "no new project is called %j: some systems could not open it",
  (name) => expect(whyNoNewName(name)).toMatch(/\.$/),
);

test.each(["Tide", "Étude 50% & more", "Studie II", "Console", "com", "Nr. 5"])("%j can travel", (name) =>
  expect(whyNoNewName(name)).toBeNull(),
);

test.each([
  ["tide", ["Sea", "Tide"], "Tide"],
  ["tide", ["Tide", "tide"], "tide"],
  ["u\u0308bung", ["übung"], "übung"],
  ["Moon", ["Tide"], "Moon"],
])("%s is, among %j, the folder %s", (name, folders, expected) => {
  expect(nameOnDisk(name, folders)).toBe(expected);
});
