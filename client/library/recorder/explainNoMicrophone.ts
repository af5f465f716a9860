/*
 * Opens a card whose advice depends on whether the page or the browser stands in the way of
 * recording.
 */
import { button, openDialogCard } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { getRecordingUnsupportedReason } from "./formats.ts";

/** Says why nothing can be recorded on this page, and what helps. */
export function explainNoMicrophone(): void {
  // Browsers count localhost as a secure context even over plain http, which is why the second
  // list sends the reader there. `location.port` is empty on the default port, hence the 80.
  const texts = isSecureContext
    ? [
        "Recording is not supported in this browser. Please use a modern browser like Chrome, Firefox, or Safari.",
        getRecordingUnsupportedReason(),
      ]
    : [
        "Browsers give no microphone to a page that came over plain http from another computer.",
        `On the computer that runs the server, open http://localhost:${location.port || 80}/ and record there.`,
        "Or record with this device's own recorder, and add the file with “Upload”.",
        `In Chrome and Edge, chrome://flags/#unsafely-treat-insecure-origin-as-secure lets this device trust ${location.origin}.`,
      ];
  // The button reads `dialog` only when pressed, after it has its value.
  const dialog = openDialogCard(
    "no-microphone",
    "No microphone here",
    ...texts.map((text) => element("p", {}, text)),
    element(
      "div",
      { class: "dialog-footer" },
      button("OK", () => dialog.close(), { class: "button button--primary" }),
    ),
  );
}
