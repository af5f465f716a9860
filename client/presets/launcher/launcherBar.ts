/*
 * Builds the bar of slot and bank buttons and keeps it in step with the stored launcher. The bar
 * holds no copy of that state: a button reads the launcher anew, saves a changed one, and the
 * notice from the items leads back to `render`. What is playing is not stored with it, but asked
 * of `presets` and shown by `showPlaying`. Listeners on shared sources hang on the scope, which
 * must be disposed of when the bar goes.
 */
import type { Scope } from "../../core/scope.ts";
import { element } from "../../ui/element.ts";
import { openNameDialog } from "../../ui/nameDialog.ts";
import { keepPresses } from "../../ui/ownPresses.ts";
import { watchPresses } from "../../ui/presses.ts";
import type { Presets } from "../engine/makePresets.ts";
import { getOrCreateByKind, saveByKind } from "../items/itemEdits.ts";
import { onItems } from "../items/openItems.ts";
import { togglePresetPanel } from "../panel/presetPanels.ts";
import {
  type Launcher,
  type LauncherSize,
  putIntoSlot,
  readLauncher,
  type Slot,
  shownSlots,
  turnBank,
} from "./launcherRules.ts";

/** Milliseconds for which a pressed slot shows that it was. */
const FLASH_MS = 300;
/**
 * Passed on as `dur` while tween is on; otherwise 0 is passed and the presets jump.
 */
const GLIDE_SECONDS = 1;
/** Of a slot whose name can be read, in px. */
const NARROWEST = 64;

/** Buttons by which a performer recalls presets and keeps new ones. They show what is kept, whoever has changed it. */
export function makeLauncherBar(
  presets: Presets,
  uid: string,
  { width, ...size }: LauncherSize & { readonly width: number },
  scope: Scope,
): HTMLElement {
  const { kinds } = presets;
  // Read afresh at each call, since others may have changed it. `readLauncher` mends whatever is
  // stored, so callers can rely on a valid bank index and on at least `size.slots` slots in each
  // bank.
  const launcher = () =>
    readLauncher(getOrCreateByKind(kinds.launcher, uid, readLauncher(null, size)).data, size);
  // Takes a function rather than a finished launcher, so that a change builds on what is stored
  // now. It does not redraw anything itself; that follows from `onItems`.
  const change = (next: (launcher: Launcher) => Launcher) =>
    saveByKind(kinds.launcher, uid, next(launcher()));
  const dur = () => (launcher().tween ? GLIDE_SECONDS : 0);
  // Gives exactly one entry for each button, even if a stored bank has more slots. `render` passes
  // its own launcher, so that the whole drawing comes from a single reading.
  const shown = (now = launcher()) => shownSlots(now, size.slots, presets.listSequences());

  const slots = Array.from({ length: size.slots }, (_, index) => makeSlot(index));
  const play = bankButton("seq-play", "[>]", "Play Sequence", () => {
    // Does nothing while a sequence is playing or when there is none to play.
    const [first] = presets.listSequences();
    if (!presets.getActiveSequence() && first !== undefined) presets.playSequence(first, { dur: dur() });
  });
  const stop = bankButton("seq-stop", "[X]", "Stop Sequence", () => presets.stopSequence());
  const status = element("span", { class: "controlxy-launcher-seq-status" });
  const bankName = element("span", { class: "bank-name" });
  const bankCount = element("span", { class: "bank-count" });
  const mode = switchButton("mode-btn", () =>
    change((now) => ({ ...now, mode: now.mode === "preset" ? "sequence" : "preset" })),
  );
  const tween = switchButton("tween-btn", () => change((now) => ({ ...now, tween: !now.tween })));
  tween.textContent = "~";
  const settings = switchButton("settings-btn", () => togglePresetPanel(presets.name));
  Object.assign(settings, { textContent: "[*]", title: "Open Preset Manager" });

  const bar = element(
    "div",
    { class: "controlxy-launcher", "data-uid": uid },
    element(
      "div",
      { class: "controlxy-launcher-buttons", style: `--columns: ${columnsFor(size.slots, width)}` },
      ...slots.map(({ button }) => button),
    ),
    element(
      "div",
      { class: "controlxy-launcher-bank-bar" },
      play,
      stop,
      status,
      element("span", { class: "controlxy-launcher-spacer" }),
      bankButton("prev", "[<-]", "Previous Bank", () => change((now) => turnBank(now, -1))),
      element("span", { class: "controlxy-launcher-bank-label" }, bankName, bankCount),
      bankButton("next", "[->]", "Next Bank", () => change((now) => turnBank(now, 1))),
      mode,
      tween,
      settings,
    ),
  );
  keepPresses(bar, scope, "1");
  // The score under it has gestures of its own.
  for (const type of ["click", "contextmenu"])
    bar.addEventListener(type, (event) => event.stopPropagation(), { signal: scope.signal });

  // Called while `slots` is still being filled, so nothing here may touch `slots` before a button
  // is pressed.
  function makeSlot(index: number) {
    const label = element("span", { class: "slot-label" });
    const button = element(
      "button",
      {
        type: "button",
        class: "controlxy-launcher-slot",
        "data-slot": String(index),
        title: "Left-click: Recall | Long-press: Store current",
      },
      element("span", { class: "slot-number" }, String(index + 1)),
      label,
    );
    // Looks the slot up at the moment of the press, because bank, mode or sequences may have
    // changed since the button was made. An empty slot gives null and launches nothing.
    const press = () => {
      const slot = shown()[index];
      if (slot) launch(slot, button);
    };
    const store = () => {
      askForName(index);
      return true;
    };
    watchPresses(button, scope, { click: press, hold: store });
    button.addEventListener("click", ({ detail }) => {
      // By the keyboard: a pointer has been answered already.
      if (detail === 0) press();
    });
    // A right click stores as a long press does; without `preventDefault` the browser's own menu
    // would open over the dialog.
    button.addEventListener("contextmenu", (event) => {
      event.preventDefault();
      store();
    });
    return { button, label };
  }

  function launch({ type, name }: Slot, button: HTMLElement): void {
    // Goes over all slots, so a slot still lit from an earlier press goes dark at once instead of
    // waiting for its timer.
    for (const slot of slots) slot.button.classList.toggle("active", slot.button === button);
    setTimeout(() => button.classList.remove("active"), FLASH_MS);
    if (type === "preset") presets.recall(name, { dur: dur() });
    else presets.playSequence(name, { dur: dur() });
  }

  function askForName(index: number): void {
    // The performer may turn to another bank meanwhile, or somebody else.
    const bank = launcher().currentBank;
    // The suggested name counts from one: bank index 2 and slot index 1 give `slot_3_2`.
    openNameDialog("preset", {
      heading: "Save current state as:",
      label: "Name",
      name: `slot_${bank + 1}_${index + 1}`,
      action: "Save",
      async create(name) {
        if (!name) throw new Error("Please enter a name");
        // The slot is filled only if the preset was saved, so it does not come to name one that
        // was refused. `now` is the launcher at this moment, which keeps changes made while the
        // dialog was open; only `bank` dates from its opening.
        if (presets.save(name)) change((now) => putIntoSlot(now, bank, index, { type: "preset", name }));
      },
    });
  }

  // Draws everything anew from the stored launcher, so it may be called at any time and as often
  // as needed.
  function render(): void {
    const now = launcher();
    const bank = now.banks[now.currentBank];
    bankName.textContent = bank?.name ?? "";
    bankCount.textContent = `(${now.currentBank + 1}/${now.banks.length})`;
    const isSequence = now.mode === "sequence";
    Object.assign(mode, {
      textContent: isSequence ? "S" : "P",
      title: isSequence ? "Sequence Mode (click for Preset mode)" : "Preset Mode (click for Sequence mode)",
    });
    mode.dataset.mode = now.mode;
    mode.classList.toggle("sequence-mode", isSequence);
    tween.title = now.tween ? "Tween ON (click to Jump)" : "Jump (click for Tween)";
    tween.dataset.tween = String(now.tween);
    tween.classList.toggle("active", now.tween);
    // `shown` returns `size.slots` entries, as many as there are buttons, which is why the lookup
    // in `slots` cannot miss.
    shown(now).forEach((slot, index) => {
      const { button, label } = slots[index]!;
      label.textContent = slot?.name ?? "Empty";
      button.classList.toggle("assigned", slot !== null);
      button.classList.toggle("empty", slot === null);
      button.classList.toggle("type-sequence", slot?.type === "sequence");
      // Writes `data-type` and `data-name`. An emptied slot has to lose both, or it would still
      // carry the name of what it held before.
      if (slot) Object.assign(button.dataset, slot);
      else for (const name of ["type", "name"]) delete button.dataset[name];
    });
    showPlaying();
  }

  /** The page plays one sequence at a time, and every bar shows it. */
  function showPlaying(): void {
    const playing = presets.getActiveSequence();
    status.textContent = playing ? `[>] ${playing.name}` : "";
    status.classList.toggle("active", playing !== null);
    play.classList.toggle("playing", playing !== null);
    stop.classList.toggle("active", playing !== null);
  }

  // This also brings the bar's own changes back to the screen, since `change` only saves.
  scope.add(onItems(render));
  // A script may have changed what it holds in place.
  addEventListener(`${presets.events}:launcherRefresh`, render, { signal: scope.signal });
  scope.add(presets.onPlaying(showPlaying));
  // The first drawing comes last, when the elements it fills exist, so the caller receives a bar
  // that is already filled.
  render();
  return bar;
}

/** Rows of equal length, as few as there can be. */
function columnsFor(slots: number, width: number): number {
  // For 8 slots in 340 px, 8 * 64 = 512 needs 2 rows, hence 4 columns; 4 slots need 256 px and
  // stay in one row.
  const rows = Math.ceil((slots * NARROWEST) / width);
  // With no slots both the rows and the quotient are 0; the two guards prevent a division by zero
  // and still give one column.
  return Math.ceil(slots / Math.max(rows, 1)) || 1;
}

/**
 * The sequence buttons get a class of their own, such as `controlxy-launcher-seq-play`, while the
 * others share `controlxy-launcher-bank-btn` and are told apart by `data-action`.
 */
function bankButton(action: string, label: string, title: string, run: () => void): HTMLButtonElement {
  const kind = action.startsWith("seq") ? action : "bank-btn";
  const made = switchButton(kind, run);
  made.dataset.action = action;
  return Object.assign(made, { textContent: label, title });
}

/**
 * The listener sits on the button itself and needs no signal from the scope: it goes when the
 * button does.
 */
function switchButton(kind: string, run: () => void): HTMLButtonElement {
  const made = element("button", { type: "button", class: `controlxy-launcher-${kind}` });
  made.addEventListener("click", run);
  return made;
}
