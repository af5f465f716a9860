/*
 * Checks the order in which a score is picked: a stored choice first, then the file that fits the
 * performer's name, then the first in the list. Choices go through the real settings form, so
 * saving and reading are tested together.
 */
import { expect, test } from "vitest";
import { buildLayerFilterSection, saveLayerFilterFromForm } from "../../score/layerFilter.ts";
import { identity } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { chooseScoreFile } from "./chooseScoreFile.ts";

test("a performer plays from the score drawn for their name, until they choose another one", () => {
  localStorage.clear();
  identity.localClientName = "Cello";
  project.currentProject = "hall";
  const files = ["score.svg", "score-cello.svg"];
  const chooses = (choice: string) => {
    const form = document.createElement("form");
    form.append(buildLayerFilterSection());
    form.querySelector("select")!.value = choice;
    saveLayerFilterFromForm(form, "hall");
    return chooseScoreFile("hall", files);
  };
  expect(chooseScoreFile("hall", files)).toBe("score-cello.svg");
  expect(chooses("score.svg")).toBe("score.svg");
  expect(chooses("")).toBe("score-cello.svg");
  // Stores a choice that the next list lacks. It must be passed over, and as no file there fits
  // Cello either, the first one is taken.
  chooses("score.svg");
  // It has been taken out of the project.
  expect(chooseScoreFile("hall", ["score-viola.svg"])).toBe("score-viola.svg");
});
