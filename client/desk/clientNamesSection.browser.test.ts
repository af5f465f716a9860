/*
 * Drives the names section through real clicks on its form and reads the result back.
 */
import { expect, test } from "vitest";
import { buildClientNamesSection, saveClientNamesFromForm, wireClientNamesUI } from "./clientNamesSection.ts";

test("names are added and removed in the form, and a form without them leaves them alone", () => {
  const form = document.createElement("form");
  document.body.append(form);
  wireClientNamesUI(form);
  expect(saveClientNamesFromForm(form)).toBeNull();

  form.append(buildClientNamesSection(["<b>Ada</b>", "Ben"]));
  const press = (what: string) => form.querySelector<HTMLElement>(`[data-client-names="${what}"]`)!.click();
  press("add");
  // Adding a row focuses its field, so the active element is the new input.
  (document.activeElement as HTMLInputElement).value = " Cleo ";
  // Leaves an empty row behind, which saving must drop; Cleo loses the spaces.
  press("add");
  expect(saveClientNamesFromForm(form)).toEqual(["<b>Ada</b>", "Ben", "Cleo"]);
  press("remove");
  expect(saveClientNamesFromForm(form)).toEqual(["Ben", "Cleo"]);
  form.remove();
});
