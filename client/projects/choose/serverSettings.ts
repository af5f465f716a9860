/*
 * Builds a dialog that shows the projects folder in a disabled field and offers the way to the
 * host console only where the page runs on the server's machine. The folder and that answer are
 * fetched side by side before the card is built, so its notices and buttons are settled from the
 * start. A failed read of the folder leaves the field empty but does not keep the dialog from
 * opening.
 */
import { askServer } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { isOnServerMachine } from "../../core/serverMachine.ts";
import { button, openDialogCard } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { openHostConsole } from "./openHostConsole.ts";

interface ServerConfig {
  readonly projectsDir: string;
  /** That folder is not there, as on an unplugged disk. */
  readonly isAway?: boolean;
}

/** Shows the folder from which the server reads everybody's projects, and leads the host to where it is changed. */
export async function openServerSettingsDialog(): Promise<void> {
  const [{ projectsDir, isAway }, isHost] = await Promise.all([readConfig(), isOnServerMachine()]);
  const field = element("input", {
    id: "velmora-settings-dir",
    class: "field",
    type: "text",
    disabled: true,
  });
  field.value = projectsDir;
  // Names dialog before its declaration below, which works because this runs on a click, after the
  // card has been made.
  const change = () => {
    dialog.close();
    openHostConsole();
  };
  const dialog = openDialogCard(
    "velmora-settings-dialog",
    "Server settings",
    ...(isAway ? [notice("⚠ This folder is not there. Its disk may be unplugged.")] : []),
    ...(isHost ? [] : [notice("🔒 Settings can only be changed from the computer running the server.")]),
    element("label", { for: field.id }, "Projects folder (on the server machine)"),
    element("div", { class: "dialog-row" }, field),
    element("p", { class: "vlm-dialog-hint" }, "Every connected client reads projects from this folder."),
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => dialog.close(), { id: "velmora-settings-cancel" }),
      ...(isHost
        ? [
            button("Change in the server's console", change, {
              id: "velmora-settings-change",
              class: "button button--primary",
            }),
          ]
        : []),
    ),
  );
}

publish({ openServerSettingsDialog });

async function readConfig(): Promise<ServerConfig> {
  try {
    // The await matters: returning the bare promise would let a rejection slip past this catch and
    // fail the Promise.all of the dialog.
    return await askServer<ServerConfig>("/api/server-config");
  } catch (error) {
    console.warn("[settings] the server's settings could not be read:", error);
    // Leaves isAway out, so a failed request does not show the notice about an unplugged disk.
    return { projectsDir: "" };
  }
}

function notice(text: string): HTMLElement {
  return element("div", { class: "vlm-dialog-section--warning" }, text);
}
