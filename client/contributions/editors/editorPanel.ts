import { onProject } from "../../state/followedProject.ts";
import { takeKeys } from "../../state/modes.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { openPanel, type Panel, type Place } from "../../ui/panel.ts";

interface EditorOptions {
  readonly heading: string;
  readonly class: string;
  readonly place: Place;
  /** What stands in it now. */
  read(): unknown;
  /** However it was closed: with Escape, the mode behind it stays for the next press. */
  onClose?(isByEscape: boolean): void;
  /** The project has been left while something new stands in it. Left out, it stays until somebody saves. */
  onLeft?(): void;
}

interface OpenEditor {
  /** Something stands in it that has not been saved. */
  isTouched(): boolean;
  close(isByEscape: boolean): void;
  onLeft?(): void;
}

let current: OpenEditor | null = null;

/** Opens an editor of notes or sounds. There is one at a time, and nothing that has been written in it goes unasked. */
export function openEditor(
  { heading, class: look, place, read, onClose, onLeft }: EditorOptions,
  ...content: readonly Node[]
): Panel {
  let isByEscape = false;
  const giveBackKeys = takeKeys();
  const opened = openPanel(
    {
      id: "contribution-editor",
      headClass: "vlm-anno-editor-header",
      ignoresEscape: true,
      heading,
      class: look,
      place,
      onClose() {
        current = null;
        giveBackKeys();
        onClose?.(isByEscape);
      },
    },
    ...content,
  );
  const written = () => JSON.stringify(read());
  const before = written();
  current = {
    isTouched: () => written() !== before,
    close(isEscape) {
      isByEscape = isEscape;
      opened.close();
    },
    ...(onLeft && { onLeft }),
  };
  // In a field, the key comes here alone.
  const leave = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.isComposing) return;
    event.preventDefault();
    backOut();
  };
  opened.panel.addEventListener("keydown", leave, { capture: true });
  return opened;
}

function backOut(): void {
  const editor = current;
  if (!editor?.isTouched()) editor?.close(true);
  else
    askFirst("Close without saving?", {
      "Don't save": () => editor.close(true),
      "Keep editing": () => {},
    });
}

// Above what is chosen in the mode behind it.
registerEscapeLayer({
  id: "contribution-editor",
  tier: "substate",
  isActive: () => current !== null,
  dismiss: backOut,
});

onProject("another", () => {
  if (!current?.isTouched()) current?.close(false);
  else current.onLeft?.();
});
