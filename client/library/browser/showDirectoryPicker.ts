/*
 * Reads the folders at the top of the project's library and offers them as buttons, whose answer
 * becomes the result.
 */
import { project } from "../../state/project.ts";
import { button } from "../../ui/dialogCard.ts";
import { askInDialog } from "../../ui/dialogQuestion.ts";
import { element } from "../../ui/element.ts";
import { readAudioFolder } from "../audioFolder.ts";

/** Asks for one of the folders at the library's top. "" is the top itself, null no answer. */
export async function showDirectoryPicker(question: string): Promise<string | null> {
  // Read before the question opens, so a failure rejects without a dialog. A folder answers with
  // its bare name, such as "drums", the root with "" and Cancel with null; callers must tell the
  // last two apart.
  const { directories = [] } = await readAudioFolder(project.currentProject ?? "", "");
  return askInDialog<string>("audio-folders", question, (choose) => [
    element(
      "div",
      { class: "audio-folders" },
      ...directories.map((name) => button(`${name}/`, () => choose(name), { class: "list-button" })),
      ...(directories.length === 0 ? [element("p", { class: "vlm-dialog-hint" }, "No subdirectories")] : []),
    ),
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => choose(null)),
      button("Root (audio/)", () => choose("")),
    ),
  ]);
}
