/*
 * Shows which pedals and keys are bound to which action, and lets performers bind and remove them.
 * The content is rebuilt as a whole from the stored map, the binding that is being awaited and the
 * list of devices, so no row keeps a state of its own. Opening the popup, a change of devices and
 * a change in learning each lead to such a redraw, which does nothing while the popup is closed.
 * The press that completes a binding is handled by the MIDI input, which then tells the popup.
 */
import { specToString } from "../../../common/midiEvent.ts";
import { midiIn } from "../../control/devices.ts";
import { hasMidi, midiDevices, onMidiDevices, openWebMidi } from "../../control/midi/midiDevices.ts";
import { paced } from "../../core/pace.ts";
import { makeScope } from "../../core/scope.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { openNameDialog } from "../../ui/nameDialog.ts";
import { isPopupOpen, onPopup, showPopup } from "../../ui/popups.ts";
import { MIDI_ACTIONS } from "./midiActions.ts";
import { learn, learning, onLearning } from "./midiInput.ts";
import { bind, readMidiMap } from "./midiMap.ts";

const ID = "midi-popup";

/** How often a device's last word is shown, in ms: a fader says more than a screen can show. */
const LAST_MS = 100;

/** What a device of this machine said last. */
let last = "last: —";
/**
 * One element serves all redraws, so a paced update still reaches the line that is on the page.
 */
const lastLine = element("p", { class: "midi-last" }, last);
const showLast = paced(LAST_MS, () => (lastLine.textContent = last), makeScope());

/** Lets performers teach their pedals. A pedal that has been taught works from the start of the page. */
export function initMidiInput(): void {
  // Closing calls off a binding that is still awaited. Otherwise the next press during a
  // performance would be bound instead of doing its work.
  onPopup((id, isOpen) => {
    if (id !== ID) return;
    if (isOpen) void open();
    else if (learning()) learn(null);
  });
  onLearning(render);
  onMidiDevices(render);
  midiIn.on((message) => {
    if (message.type === "midi_in") return;
    last = `last: ${specToString(message)} ${message.on ? "on" : "off"} (${message.source})`;
    showLast();
  });
  // Without any binding, MIDI access is first asked for when the popup opens, not as the page
  // loads.
  if (hasMidi() && Object.keys(readMidiMap()).length > 0) void openWebMidi();
  console.log("[midi-in] ready");
}

async function open(): Promise<void> {
  // Drawn before the wait, as the browser may first ask for permission, and again afterwards to
  // show the devices that were found.
  render();
  await openWebMidi();
  render();
}

function render(): void {
  if (!isPopupOpen(ID)) return;
  const rows = Object.entries(MIDI_ACTIONS).map(([id, { label }]) =>
    element(
      "tr",
      {},
      element("td", {}, label),
      element("td", {}, ...bindingsOf(id)),
      element("td", {}, learnButton(id)),
    ),
  );
  document.getElementById(ID)?.replaceChildren(
    element("h2", {}, "MIDI input"),
    element(
      "div",
      { class: "midi-body" },
      statusLine(),
      element("table", {}, ...rows),
      lastLine,
      element(
        "p",
        { class: "midi-hint" },
        "Learn: click, then press the pedal or key once. Fires on note-on, CC ≥ 64, or any program change. Cues can also listen directly: ",
        element("code", {}, "trig:midi, midi:cc64"),
        ". Mappings are saved in this browser.",
      ),
    ),
    button("Close", () => showPopup(ID, false), { id: "midi-popup-close" }),
  );
}

function statusLine(): HTMLElement {
  const devices = midiDevices();
  if (devices.length > 0) return element("p", { class: "live" }, `Listening: ${devices.join(", ")}`);
  return element(
    "p",
    {},
    hasMidi()
      ? "No MIDI device found in this browser — a pedal on the server machine still works."
      : "WebMIDI unavailable here — use --midi-in-port on the server.",
  );
}

function bindingsOf(action: string): HTMLElement[] {
  // Several specs may name the same action, so a row can hold more than one binding.
  const bound = Object.entries(readMidiMap()).filter(([, binding]) => binding.action === action);
  if (bound.length === 0) return [element("span", { class: "midi-none" }, "—")];
  return bound.map(([spec, { arg }]) => {
    const remove = () => {
      bind(spec, null);
      // Changing the map tells no listener, so the popup has to be redrawn here.
      render();
    };
    const cross = button("×", remove, { class: "close-button", title: "Remove", "aria-label": "Remove" });
    return element("div", { class: "midi-binding" }, spec, arg ? ` → ${arg}` : "", cross);
  });
}

function learnButton(action: string): HTMLElement {
  const isArmed = learning() === action;
  return button(isArmed ? "press the pedal…" : "Learn", () => startLearn(action), {
    class: isArmed ? "button button--small armed" : "button button--small",
  });
}

function startLearn(action: string): void {
  const { asks, label } = MIDI_ACTIONS[action] ?? {};
  if (!asks || !label) {
    learn({ action });
    return;
  }
  // Drops what was awaited before, or a press while the dialog is open would be bound to the
  // earlier action. Learning starts only once a text has been given, and an empty one leaves
  // nothing awaited.
  learn(null);
  openNameDialog("midi-cue", {
    heading: label,
    label: asks,
    action: "Learn",
    async create(arg) {
      if (arg) learn({ action, arg });
    },
  });
}
