import { reasonOf } from "../../core/askServer.ts";
import { readAudioFolder } from "../../library/audioFolder.ts";
import { getRecordingUnsupportedReason, isRecordingSupported } from "../../library/recorder/formats.ts";
import { project } from "../../state/project.ts";
import { button, messageLine } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { type Field, textField } from "./fields.ts";

let count = 0;

export interface SourceField extends Field<string> {
  /** Shows what there is. */
  readonly browser: HTMLButtonElement;
}

/**
 * Brings a sound: one that is there, a new file, or what a microphone hears. Under the buttons stands its path below the
 * project's audio folder, which can be written as well. `onFilled` hears of a path that came by the buttons.
 */
export function sourceField(path: string, onFilled: () => void): SourceField {
  const field = textField("Source:", path, "audio/my-sound.wav");
  const offers = element("datalist", { id: `audio-sources-${++count}` });
  field.control.setAttribute("list", offers.id);
  field.row.append(offers);
  let shown: string | null = null;

  async function offer(): Promise<void> {
    const folder = field.control.value.slice(0, field.control.value.lastIndexOf("/") + 1);
    if (folder === shown) return;
    shown = folder;
    const found = await readAudioFolder(project.currentProject ?? "", folder).catch(() => null);
    if (!found || folder !== shown) return;
    const { directories = [], files = [] } = found;
    const names = [...directories.map((name) => `${name}/`), ...files];
    offers.replaceChildren(...names.map((name) => element("option", { value: folder + name })));
  }

  field.control.addEventListener("focus", offer);
  field.control.addEventListener("input", offer);
  const { line, say } = messageLine(`${offers.id}-message`);

  const fill = (path: string) => {
    field.control.value = path;
    onFilled();
  };
  /** What a button needs is loaded at its first press. */
  const run = async (action: () => Promise<void>) => {
    try {
      await action();
    } catch (error) {
      say(reasonOf(error), "bad");
    }
  };

  const browse = async () => {
    const { openAudioBrowser } = await import("../../library/browser/audioBrowser.ts");
    await openAudioBrowser(fill, say);
  };
  const file = element("input", { type: "file", accept: "audio/*", hidden: true });
  const upload = async () => {
    const [chosen] = file.files ?? [];
    // Otherwise the browser would not tell when somebody chooses the same file again.
    file.value = "";
    const { handleAudioUpload } = await import("../../library/browser/handleAudioUpload.ts");
    if (chosen) await handleAudioUpload(chosen, fill, say);
  };
  file.addEventListener("change", () => void run(upload));
  const record = async () => {
    const { recordSound } = await import("../../library/recorder/recordSound.ts");
    await recordSound(fill, say);
  };

  // Where there is no microphone, a press says what to do instead.
  const cannotRecord = !isRecordingSupported() && getRecordingUnsupportedReason();
  const browser = button("📂 Choose", () => void run(browse), { title: "Browse audio files" });
  const buttons = [
    browser,
    button("⬆️ Upload", () => file.click()),
    button(
      "🎤 Record",
      () => void run(record),
      cannotRecord ? { class: "button impossible", title: cannotRecord } : {},
    ),
  ];
  return {
    ...field,
    browser,
    row: element("div", {}, element("div", { class: "source-buttons" }, ...buttons, file), field.row, line),
  };
}
