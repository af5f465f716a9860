/*
 * Opens the dialog in which a sound is recorded, previewed and named, and answers with the take
 * that is used, or null. The recorder reports its phases and finished takes to the dialog, the
 * preview holds the latest take, and the fields supply name, folder and settings. Every way out
 * ends one scope, whose clean-up offers an unused take for saving and resolves with null. Using a
 * take resolves first, so that the later null has no effect.
 */
import { makeScope } from "../../core/scope.ts";
import { storage } from "../../core/storage.ts";
import { holdPage } from "../../state/heldPage.ts";
import { identity } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { button } from "../../ui/dialogCard.ts";
import { openDialogWindow } from "../../ui/dialogWindow.ts";
import { element } from "../../ui/element.ts";
import { explainNoMicrophone } from "./explainNoMicrophone.ts";
import { getSupportedFormats, isRecordingSupported } from "./formats.ts";
import { makeLevelMeter } from "./levelMeter.ts";
import { offerUnusedTake } from "./looseTakes.ts";
import { makePreview, type TakeFile } from "./preview.ts";
import { makeRecorder } from "./recorder.ts";
import { createFieldRow, makeNameFields, makeSoundFields } from "./takeFields.ts";
import { takeFileName } from "./takeFileName.ts";
import { fetchExistingDirectories } from "./takeFolders.ts";

/** A take that a performer wants to use. */
export interface RecordingResult {
  readonly blob: Blob;
  readonly mimeType: string;
  readonly consent: true;
  /** Milliseconds from its beginning until it was used. */
  readonly duration: number;
  readonly metadata: { readonly author: string; readonly filename: string };
  /** Below the project's folder of sounds; it need not be there yet. */
  readonly targetDirectory: string;
}

/** A press so soon after a take was meant to end it. */
const LATE_PRESS_MS = 1000;
const LAST_FOLDER = "velmora.lastRecordingDir";

/** Lets a performer record a sound. Null when they have changed their mind, or nothing can be recorded here. */
export async function showRecordingModal(): Promise<RecordingResult | null> {
  const formats = getSupportedFormats();
  if (!isRecordingSupported() || formats.length === 0) {
    explainNoMicrophone();
    return null;
  }
  // The name fields are built from the folders, so the dialog opens only after this answer.
  const folders = await fetchExistingDirectories(project.currentProject ?? "");
  return new Promise((resolve) => {
    const scope = makeScope();
    let startedAt = 0;
    // Before the first take no press can count as late.
    let endedAt = Number.NEGATIVE_INFINITY;
    /** The take that another one was to follow. */
    let before: TakeFile | null = null;

    const status = element("div", { class: "recorder-status", role: "status" });
    const time = element("div", { class: "recorder-time", role: "timer" }, "0:00");
    const control = element("button", { type: "button", class: "record-button", "aria-label": "Record" });
    const use = button("Use Recording", useTake, { class: "vlm-dialog-btn vlm-dialog-btn--primary" });
    const gain = element("input", {
      type: "range",
      min: "0",
      max: "200",
      value: "100",
      "aria-label": "Gain",
    });
    const gainText = element("output", {}, "100%");
    const meter = makeLevelMeter();
    const say = (text: string) => {
      status.textContent = text;
    };

    const author = identity.localClientName || storage.get("clientName") || "";
    const names = makeNameFields(folders, author, storage.get(LAST_FOLDER) ?? "");
    // The recorder is made further down and itself needs these fields, so it is looked up only
    // when the inputs change.
    const sound = makeSoundFields(formats, () => recorder.followInputs());
    const preview = makePreview(meter, () => void begin(), scope);
    const recorder = makeRecorder(
      {
        meter,
        inputs: sound.inputs.chosen,
        offerInputs: sound.inputs.offer,
        format: sound.format,
        bitDepth: sound.bitDepth,
        limitMs: sound.limitMs,
        // The slider counts in percent: 150 makes a factor of 1.5.
        gain: () => gain.valueAsNumber / 100,
        show(phase, text) {
          // The card exists only once the window below is opened. Until then the recorder must not
          // enter a phase, and making it enters none.
          card.dataset["phase"] = phase;
          time.textContent = text;
          enable();
        },
        say,
        finish(take, begunAt) {
          // A recording that was running as the dialog closed ends only now, when its preview can
          // no longer be seen.
          if (scope.signal.aborted) return regret({ mimeType: take.format.mime, write: take.write });
          startedAt = begunAt;
          endedAt = performance.now();
          preview.show(take);
          say("Recording complete. Preview or use your recording.");
          // The recorder went back to waiting before the preview had the take, so the button for
          // using it was still disabled.
          enable();
        },
      },
      scope,
    );

    function enable(): void {
      // The name only marks the record button as ready; a press without one leads to the name
      // field. Using a take needs an idle recorder and a shown preview.
      const isReady = !recorder.isBusy() && names.filename.value.trim() !== "";
      control.classList.toggle("enabled", isReady);
      use.disabled = recorder.isBusy() || !preview.isShown();
    }

    function askForName(): void {
      enable();
      // The status belongs to the recorder while it is busy, so typing a name must not write over
      // it.
      if (recorder.isBusy()) return;
      say(names.filename.value.trim() ? "Click to start recording" : "Enter a filename to enable recording");
    }

    function begin(): Promise<void> {
      // The preview is read before it is cleared. If it is empty, as after a failed attempt, the
      // older take stays remembered and can still be saved.
      before = preview.result() ?? before;
      preview.clear();
      return recorder.start();
    }

    function press(): void {
      // When a time limit ends a take just before the performer presses stop, that press would
      // begin another and clear the preview. With an end at 10,000 ms, a press at 10,400 is
      // ignored and one at 11,000 counts.
      if (performance.now() - endedAt < LATE_PRESS_MS) return;
      if (recorder.isBusy()) recorder.stop();
      else if (names.filename.value.trim()) void begin();
      else names.filename.focus();
    }

    function useTake(): void {
      const made = preview.result();
      if (!made) return;
      const targetDirectory = names.folder();
      // Without a folder the dialog stays open and the take stays in the preview.
      if (!targetDirectory) {
        say("Please enter a directory name");
        names.newFolder.focus();
        return;
      }
      storage.set(LAST_FOLDER, targetDirectory);
      // This has to come before the scope ends, because its clean-up resolves with null and only
      // the first answer counts.
      resolve({
        blob: made.write(),
        mimeType: made.mimeType,
        consent: true,
        duration: Date.now() - startedAt,
        metadata: { author: names.author(), filename: names.filename.value.trim() },
        targetDirectory,
      });
      // Both places that hold a take are emptied, or the clean-up would offer the used one, or the
      // one before it, as unused.
      before = null;
      preview.clear();
      scope.dispose();
    }

    function regret({ mimeType, write }: TakeFile): void {
      offerUnusedTake(takeFileName(names.filename.value, mimeType, new Date()), write);
    }

    scope.add(() => {
      // The take in the preview goes before an older one. During a recording the preview is empty,
      // so the older one is offered here, and the running one follows through finish.
      const unused = preview.result() ?? before;
      if (unused) regret(unused);
      resolve(null);
    });
    // Asks for the page to be held while a take is being made or waits in the preview.
    scope.add(holdPage(() => recorder.isBusy() || preview.isShown()));
    control.addEventListener("click", press);
    gain.addEventListener("input", () => {
      gainText.value = `${gain.value}%`;
      recorder.followGain();
    });
    names.filename.addEventListener("input", askForName);

    const { card } = openDialogWindow(
      { id: "audio-recorder", heading: "Audio Recorder", class: "recorder", staysOpen: true },
      scope,
      element(
        "div",
        { class: "vlm-dialog-body" },
        ...names.rows,
        createFieldRow("Gain", element("div", { class: "take-gain" }, gain, gainText)),
        meter.section,
        ...sound.rows,
        element("div", { class: "recorder-row" }, time, control),
        status,
        preview.section,
      ),
      element(
        "div",
        { class: "vlm-dialog-actions" },
        button("Cancel", scope.dispose, { class: "vlm-dialog-btn vlm-dialog-btn--ghost" }),
        use,
      ),
    );
    // Sets the buttons and a first text, which stands until the microphone has answered.
    askForName();
    // Not awaited: the dialog can be used while the browser still asks for permission, and a
    // refusal is told in the status.
    void recorder.monitor();
  });
}
