/*
 * Plays through the loss of edits in a real folder of the browser's private storage: two edits are
 * written, an older copy goes over them, and they are saved again or let go. Each step builds on
 * the file and the record left by the one before.
 */
import { expect, test, vi } from "vitest";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import { project } from "../../../state/project.ts";
import { editFile } from "./editFile.ts";
import { leaveLostEdits, lostEditsOf, saveLostAgain } from "./savedEdits.ts";

const OLDER = `<svg xmlns="http://www.w3.org/2000/svg">\n<rect id="a"/>\n<rect id="b"/>\n</svg>`;

test("what an older copy goes over in a folder on this machine is known there, and saved again", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const files = await navigator.storage.getDirectory();
  const folder = await files.getDirectoryHandle("piece", { create: true });
  // Hands over the prepared folder, so no dialog waits for a choice.
  window.showDirectoryPicker = async () => folder;
  await localProjectFS.openLocalFolder();
  project.currentProject = "piece";
  const file = "score.svg";
  const read = () => localProjectFS.readText(file);
  const lost = async () => (await lostEditsOf({ file, text: await read(), elements: [] })).length;

  await localProjectFS.writeText(file, OLDER);
  await editFile(file, { edit: "set-svg-attr", elementId: "a", value: "osc(addr:x)" });
  await editFile(file, { edit: "insert-svg-elements", snippet: '<g id="tide-fader"/>' });
  const written = await read();
  expect(await lost()).toBe(0);
  // The second round proves that saving again keeps both edits on record.
  for (let time = 0; time < 2; time++) {
    await localProjectFS.writeText(file, OLDER);
    expect(await lost()).toBe(2);
    await saveLostAgain(file);
    expect(await read()).toBe(written);
  }
  await localProjectFS.writeText(file, OLDER);
  // Takes both lost edits off the record, so the same older text no longer counts as a loss.
  await leaveLostEdits({ file, text: OLDER, elements: [] });
  expect(await lost()).toBe(0);
  localProjectFS.close();
  vi.restoreAllMocks();
});
