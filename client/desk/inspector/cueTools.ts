/*
 * Builds the row of aids beside a field of cue text: a list of keywords, a video upload, buttons
 * that fill a parameter with an element pressed on the score, and a help link. The row is made
 * once; after that the caller hands the current text to follow, which shows or hides the aids to
 * suit it. Changes go back through the field's write, so the row holds no text of its own.
 */
import { CUE_KEYWORDS } from "../../../common/cueKeywords.ts";
import { reasonOf } from "../../core/askServer.ts";
import { quoteCueValue } from "../../parser/quoteCueValue.ts";
import { project } from "../../state/project.ts";
import { button, type Say } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { helpPageOf } from "./cueHelp.ts";
import { cueNameAt, type ElementParameter, elementParametersAt, withElement } from "./elementParameters.ts";
import { pickElement } from "./pickElement.ts";
import { withParameter } from "./withParameter.ts";

/** What saves typing, above all on a tablet. */
export interface CueTools {
  readonly row: HTMLElement;
  /** Offers what a text has a use for. */
  follow(text: string): void;
}

interface CueField {
  text(): string;
  /** As if it had been typed. */
  write(text: string): void;
  /** Index of the character before which one types. */
  caret(): number;
  /** The element that carries the text. */
  host(): Element | null;
  /** Its id in the file. */
  hostId(): string;
}

export function makeCueTools(field: CueField, say: Say): CueTools {
  const names = [...CUE_KEYWORDS].sort((one, other) => one.localeCompare(other));
  const add = element(
    "select",
    { "aria-label": "Add a cue" },
    element("option", { value: "" }, "Add a cue…"),
    ...names.map((name) => element("option", {}, name)),
  );
  add.addEventListener("change", () => {
    // By this name other cues and signals find it, also where it stands without its element.
    const uid = field.hostId() ? `uid:${quoteCueValue(field.hostId())}` : "";
    // For an empty text and a host without an id, choosing rotate writes rotate(): the trim drops
    // the joining space.
    if (add.value) field.write(`${field.text()} ${add.value}(${uid})`.trim());
    // Back to the placeholder, or choosing the same keyword twice running would fire no second
    // change.
    add.value = "";
  });

  const file = element("input", { type: "file", accept: "video/*", hidden: true });
  const browse = button("Video file…", () => file.click());
  file.addEventListener("change", async () => {
    const [chosen] = file.files ?? [];
    // Emptied so that the same file can be chosen again. The file is taken out first, since this
    // clears the list as well.
    file.value = "";
    if (!chosen) return;
    say(`Copying ${chosen.name}…`);
    try {
      await copyVideo(chosen);
      field.write(withVideo(field.text(), chosen.name));
      say(`${chosen.name} lies in the project's video folder now.`, "good");
    } catch (error) {
      say(`${chosen.name} could not be copied: ${reasonOf(error)}`, "bad");
    }
  });
  const pickers = element("span", { class: "cue-pickers" });
  const help = element("a", { class: "cue-help", target: "velmora-help", hidden: true });
  return {
    row: element("div", { class: "cue-tools" }, add, browse, file, pickers, help),
    follow(text) {
      browse.hidden = !VIDEO.test(text);
      const caret = field.caret();
      const cue = cueNameAt(text, caret);
      const page = helpPageOf(cue);
      help.hidden = page === null;
      help.href = page ?? "";
      help.textContent = `Help on ${cue}`;
      const parameters = elementParametersAt(text, caret);
      // Keys such as path and uid are kept joined as "path,uid"; while they stay the same, so do
      // the buttons. Before the first call nothing is kept, which differs even from an empty list.
      if (parameters.map(({ key }) => key).join() === pickers.dataset.keys) return;
      pickers.dataset.keys = parameters.map(({ key }) => key).join();
      pickers.replaceChildren(...parameters.map((parameter) => picker(parameter, field, say)));
    },
  };
}

/** Names of elements are long and easily misspelt; a press on the score is neither. */
function picker(parameter: ElementParameter, field: CueField, say: Say): HTMLElement {
  const { key, isLine } = parameter;
  return button(`Pick ${key}…`, async () => {
    // Read before the wait for a press, because the caret counts within this very text. If the
    // field carries another host by then, the picked id is dropped.
    const [text, caret, host] = [field.text(), field.caret(), field.host()];
    const hint = isLine ? "Press the line to go along" : `Press what “${key}” means`;
    try {
      const id = await pickElement(hint, { isLine, except: host });
      if (id === null) say("There is nothing that a cue could name.", "bad");
      else if (field.host() === host) field.write(withElement(text, caret, parameter, quoteCueValue(id)));
    } catch (error) {
      say(reasonOf(error), "bad");
    }
  });
}

/**
 * Runs to the closing bracket, passing over brackets inside quotes and one level of nested ones;
 * video(a(b)) matches, video(a(b(c))) does not.
 */
const VIDEO = /\bvideo\s*\((?:[^()"']|"[^"]*"|'[^']*'|\([^()]*\))*\)/;

function withVideo(text: string, name: string): string {
  // Only the first video cue changes. As a function's result, a $ in the file name is taken
  // literally.
  return text.replace(VIDEO, (cue) => withParameter(cue, "file", quoteCueValue(name)));
}

async function copyVideo(file: File): Promise<void> {
  const form = new FormData();
  form.append("path", `video/${file.name}`);
  form.append("file", file, file.name);
  const address = `/api/project/${encodeURIComponent(project.currentProject ?? "")}/file`;
  const answer = await fetch(address, { method: "POST", body: form });
  if (answer.ok) return;
  // An answer that is not JSON, or has no error in it, gives a message such as "the server
  // answered 413".
  const { error = `the server answered ${answer.status}` } = await answer.json().catch(() => ({}));
  throw new Error(String(error));
}
