import { reasonOf } from "../../../core/askServer.ts";
import { usualStaffHeight } from "../../../cues/notation/create/staffPanel.ts";
import { pointLeadingTo } from "../../../cues/trans/travel.ts";
import { isDrawn } from "../../../engine/slips/missingShapes.ts";
import { CUE_WORDS } from "../../../parser/kinds/cueWords.ts";
import { quoteCueValue } from "../../../parser/quoteCueValue.ts";
import { button, type Say } from "../../../ui/dialogCard.ts";
import type { PointerPlace } from "../../../ui/drag.ts";
import { element } from "../../../ui/element.ts";
import { pickElement } from "../choosing/pickElement.ts";
import { awaitPress } from "../scoreTool.ts";
import { shownDrawing } from "../shownDrawing.ts";
import { bringFile, fileParameterOf } from "./cueFiles.ts";
import { type CueHelp, cueHelp, helpPageOf } from "./cueHelp.ts";
import { cueNameAt, type ElementParameter, elementParametersAt, withValue } from "./elementParameters.ts";
import { soundReach } from "./soundReach.ts";
import { withParameter } from "./withParameter.ts";

/** What saves typing, above all on a tablet. */
export interface CueTools {
  readonly row: HTMLElement;
  /** Offers what a text has a use for. */
  follow(text: string): void;
}

interface CueField {
  text(): string;
  /** Replaces the text. That can be taken back, like typing. */
  write(text: string): void;
  /** Index of the character before which one types. */
  caret(): number;
  /** The element that carries the text. */
  host(): Element | null;
  /** Its id in the file. */
  hostId(): string;
}

export function makeCueTools(field: CueField, say: Say): CueTools {
  const add = element("select", { "aria-label": "Add a cue" });
  add.addEventListener("change", () => {
    if (add.value) field.write(`${field.text()} ${newCue(add.value, field.hostId())}`.trim());
    add.value = "";
  });
  let offered: CueHelp | null = null;

  const file = element("input", { type: "file", hidden: true });
  const browse = button("", () => file.click());
  const fileParameter = () => fileParameterOf(cueNameAt(field.text(), field.caret()));
  file.addEventListener("change", async () => {
    const [chosen] = file.files ?? [];
    const host = field.host();
    const parameter = fileParameter();
    file.value = "";
    if (!chosen || !parameter) return;
    const set = (key: string, value: string) => {
      // Its composer may have gone on to another cue meanwhile.
      if (field.host() !== host || fileParameter()?.folder !== parameter.folder) return;
      field.write(withValue({ text: field.text(), caret: field.caret() }, { key }, value));
    };
    const fill = async (path: string) => {
      set(parameter.key, quoteCueValue(path));
      if (parameter.folder !== "audio" || !host) return;
      const reach = await soundReach(path, host).catch(() => null);
      if (reach !== null) set("extent", String(reach));
    };
    await bringFile(chosen, parameter.folder, fill, say).catch((error) =>
      say(`${chosen.name} could not be copied: ${reasonOf(error)}`, "bad"),
    );
  });
  const pickers = element("span", { class: "cue-pickers" });
  const help = element("a", { class: "cue-help", target: "velmora-help", hidden: true });
  return {
    row: element("div", { class: "cue-tools" }, add, browse, file, pickers, help),
    follow(text) {
      if (offered !== cueHelp) add.replaceChildren(...cueOptions());
      offered = cueHelp;
      const caret = field.caret();
      const cue = cueNameAt(text, caret);
      const { label = "", accept = "" } = fileParameterOf(cue) ?? {};
      browse.hidden = !label;
      browse.textContent = label;
      file.accept = accept;
      const page = helpPageOf(cue);
      help.hidden = page === null;
      help.href = page ?? "";
      help.textContent = `Help on ${cue}`;
      const parameters = elementParametersAt(text, caret);
      if (parameters.map(({ key }) => key).join() === pickers.dataset.keys) return;
      pickers.dataset.keys = parameters.map(({ key }) => key).join();
      pickers.replaceChildren(
        ...parameters.flatMap((parameter) => [
          picker(`Pick ${parameter.key}…`, parameter, { field, say }, (host) => askForShape(parameter, host)),
          ...(parameter.hasPoints ? [picker("Pick a point…", parameter, { field, say }, askForPoint)] : []),
        ]),
      );
    },
  };
}

/** The cues to choose from: of the words that open the same one, the word that has the help page. */
function cueOptions(): HTMLElement[] {
  const { pages } = cueHelp;
  const isOffered = (name: string) => Object.hasOwn(pages, name) || Object.keys(pages).length === 0;
  const names = CUE_WORDS.filter(isOffered).sort((one, other) => one.localeCompare(other));
  const said = (name: string) => [name, pages[name]?.summary].filter(Boolean).join(": ");
  return [
    element("option", { value: "" }, "Add a cue…"),
    ...names.map((name) => element("option", { value: name }, said(name))),
  ];
}

/** Cues whose uid is the name of what they show, hide or end. */
const ACT_ON_OTHERS: ReadonlySet<string> = new Set(["stop", "ui"]);

/** The help's first example, to be changed. */
function newCue(name: string, hostId: string): string {
  const { example = "", takesUid = true } = cueHelp.pages[name] ?? {};
  const written = example || `${name}()`;
  const cue = name === "notation" ? atUsualSize(written) : written;
  // By this name other cues and signals find it, also where it stands without its element.
  const isNamed = takesUid && !ACT_ON_OTHERS.has(name);
  return isNamed && hostId ? withParameter(cue, "uid", quoteCueValue(hostId)) : cue;
}

/** Brings the help's example to a usual size: it counts in units of another drawing, of which one in millimetres has few. */
function atUsualSize(notation: string): string {
  const height = usualStaffHeight(shownDrawing()).toPrecision(2);
  return ["height", "spacing"].reduce(
    (cue, key) => withParameter(cue, key, String(Number(height))),
    notation,
  );
}

/** Has something pressed on the score, and writes into the cue what the press means there. */
function picker(
  label: string,
  parameter: ElementParameter,
  { field, say }: { readonly field: CueField; readonly say: Say },
  ask: (host: Element | null) => Promise<string>,
): HTMLElement {
  return button(label, async () => {
    const [written, host] = [{ text: field.text(), caret: field.caret() }, field.host()];
    try {
      const value = await ask(host);
      const isThere = (name: string) => isDrawn(name, host);
      if (field.host() === host) field.write(withValue(written, parameter, value, isThere));
    } catch (error) {
      say(reasonOf(error), "bad");
    }
  });
}

/** Asks for an element by a press on the score: its name is long and easily misspelt. */
async function askForShape({ key, isLine }: ElementParameter, host: Element | null): Promise<string> {
  const hint = isLine ? "Press the line to go along" : `Press what “${key}” means`;
  const id = await pickElement(hint, { isLine, except: host });
  if (id === null) throw new Error("There is nothing that a cue could name.");
  return quoteCueValue(id);
}

/** Asks for a place by a press: what was moved or scaled in a drawing program counts in units of its own. */
async function askForPoint(host: Element | null): Promise<string> {
  const { clientX: x, clientY: y } = await new Promise<PointerPlace>((resolve) =>
    awaitPress("Press where it is to go", resolve),
  );
  const point = host instanceof SVGGraphicsElement ? pointLeadingTo(host, { x, y }) : null;
  if (!point) throw new Error("This shape is not on the score, so no way leads from it.");
  return `[${point.x}, ${point.y}]`;
}
