import { CUE_KEYWORDS } from "../../../common/cueKeywords.ts";
import { reasonOf } from "../../core/askServer.ts";
import { quoteCueValue } from "../../parser/quoteCueValue.ts";
import { project } from "../../state/project.ts";
import { button, type Say } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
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
  /** The id of the element that carries the text. */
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
    if (add.value) field.write(`${field.text()} ${add.value}(${uid})`.trim());
    add.value = "";
  });

  const file = element("input", { type: "file", accept: "video/*", hidden: true });
  const browse = button("Video file…", () => file.click());
  file.addEventListener("change", async () => {
    const [chosen] = file.files ?? [];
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
  return {
    row: element("div", { class: "cue-tools" }, add, browse, file),
    follow(text) {
      browse.hidden = !VIDEO.test(text);
    },
  };
}

const VIDEO = /\bvideo\s*\((?:[^()"']|"[^"]*"|'[^']*'|\([^()]*\))*\)/;

function withVideo(text: string, name: string): string {
  return text.replace(VIDEO, (cue) => withParameter(cue, "file", quoteCueValue(name)));
}

async function copyVideo(file: File): Promise<void> {
  const form = new FormData();
  form.append("path", `video/${file.name}`);
  form.append("file", file, file.name);
  const address = `/api/project/${encodeURIComponent(project.currentProject ?? "")}/file`;
  const answer = await fetch(address, { method: "POST", body: form });
  if (answer.ok) return;
  const { error = `the server answered ${answer.status}` } = await answer.json().catch(() => ({}));
  throw new Error(String(error));
}
