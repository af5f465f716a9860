/*
 * Lets a performer pick who plays a sound from a list that drops down, and shows the choice as
 * chips on its button. The choice is one list of names: an empty list means everybody, and
 * `NOBODY` in it means that the sound is mute. Each pick replaces that list, redraws button and
 * options, and then tells the listeners.
 */
import { NOBODY } from "../../engine/roles.ts";
import { identity } from "../../state/identity.ts";
import { dropDownOption, makeDropDown, tellChange } from "../../ui/dropDown.ts";
import { element } from "../../ui/element.ts";
import { type Field, rowOf } from "./fields.ts";

const KIND = "vlm-client-multiselect";
const UNKNOWN_COLOR = "#888";

/** Who plays a sound: performers in the room, and roles that the project knows. None chosen is everybody. */
export function playersField(label: string, initial: readonly string[]): Field<readonly string[]> {
  let chosen = initial;
  const { holder, button, refresh } = makeDropDown(KIND, options);

  function show(): void {
    button.replaceChildren(...shown(chosen));
    button.value = chosen.join(", ");
  }

  // The options are drawn anew because each carries a list worked out from the former choice.
  // Listeners are told last, so that they read the new one.
  function choose(next: readonly string[]): void {
    chosen = next;
    show();
    refresh();
    tellChange(button);
  }

  function options(): readonly Node[] {
    // A set, so two clients of the same name make one option. Saved names follow only if nobody
    // here bears them.
    const here = new Set(identity.clients.map(({ name }) => name));
    const saved = identity.savedClientNames.filter((name) => !here.has(name));
    if (here.size + saved.length === 0) {
      const where = element("div", {}, "Add names in Preferences → Clients");
      return [
        element("div", { class: "vlm-dialog-hint" }, element("em", {}, "No clients available."), where),
      ];
    }
    const isMuted = chosen.includes(NOBODY);
    const option = (text: string, color: string, isChosen: boolean, next: readonly string[], tag = "") =>
      dropDownOption(
        KIND,
        { isChosen, pick: () => choose(next) },
        swatch(color),
        element("span", {}, text),
        element("small", {}, tag),
      );
    const player = (name: string, tag = "") => {
      // Picking a player ends the mute. With violin and flute chosen, picking violin leaves flute,
      // and picking flute as well leaves an empty list, which is everybody again.
      const others = chosen.filter((each) => each !== name && each !== NOBODY);
      const isChosen = chosen.includes(name);
      return option(name || "unnamed", colorOf(name), isChosen, isChosen ? others : [...others, name], tag);
    };
    return [
      option("Mute (nowhere)", UNKNOWN_COLOR, isMuted, [NOBODY]),
      option("All clients", "", chosen.length === 0, []),
      ...[...here].map((name) => player(name)),
      ...saved.map((name) => player(name, "saved")),
    ];
  }

  show();
  return { row: rowOf(label, holder), control: button, read: () => chosen };
}

function shown(names: readonly string[]): (Node | string)[] {
  // Mute wins over any names that stand beside it in the list.
  if (names.includes(NOBODY)) return [chip("MUTE", UNKNOWN_COLOR)];
  if (names.length === 0) return ["All clients"];
  return names.map((name) => chip(name || "unnamed", colorOf(name)));
}

function chip(text: string, color: string): HTMLElement {
  return element("span", { class: "player-chip" }, swatch(color), text);
}

/** A spot of a player's colour, dashed for who is not here. */
function swatch(color: string): HTMLElement {
  const made = element("span", { class: "player-color" });
  made.style.setProperty("--color", color || "transparent");
  made.classList.toggle("is-away", color === "");
  return made;
}

/** Empty for a name that nobody in the room bears. */
function colorOf(name: string): string {
  const client = identity.clients.find((each) => each.name === name);
  // A client without a colour gets grey, because an empty colour would draw it as somebody who is
  // away.
  return client ? client.color || UNKNOWN_COLOR : "";
}
