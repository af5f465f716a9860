import { askServer } from "../../core/askServer.ts";
import { project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { type Field, textField } from "./fields.ts";

interface AudioFolder {
  readonly directories: readonly string[];
  readonly files: readonly string[];
}

let count = 0;

/** The path of a sound below the project's audio folder. While it is written, what lies there is offered. */
export function sourceField(path: string): Field<string> {
  const field = textField("Source:", path, "audio/my-sound.wav");
  const offers = element("datalist", { id: `audio-sources-${++count}` });
  field.control.setAttribute("list", offers.id);
  field.row.append(offers);
  let shown: string | null = null;

  async function offer(): Promise<void> {
    const folder = field.control.value.slice(0, field.control.value.lastIndexOf("/") + 1);
    if (folder === shown) return;
    shown = folder;
    const address = [project.currentProject ?? "", ...folder.split("/").filter(Boolean)];
    const found = await askServer<AudioFolder>(
      `/api/audio-tree/${address.map(encodeURIComponent).join("/")}`,
    ).catch(() => null);
    if (!found || folder !== shown) return;
    const names = [...found.directories.map((name) => `${name}/`), ...found.files];
    offers.replaceChildren(...names.map((name) => element("option", { value: folder + name })));
  }

  field.control.addEventListener("focus", offer);
  field.control.addEventListener("input", offer);
  return field;
}
