import { askServer, reasonOf } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { button, fieldRow, messageLine, openDialogCard } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { makeFolderBrowser } from "../../ui/folderBrowser.ts";
import { populateProjectMenu } from "./projectMenus.ts";
import { projectsFolder } from "./projectsFolder.ts";

const CLOSE_AFTER_SAVE_MS = 1400;

interface ServerConfig {
  readonly projectsDir: string;
  /** That folder is not there, as on an unplugged disk. */
  readonly isAway?: boolean;
  /** The server's environment decides at its next start. */
  readonly envLocked: boolean;
  /** False on every machine but the server's own. */
  readonly canEdit: boolean;
}

/** The folder from which the server reads everybody's projects. */
export async function openServerSettingsDialog(): Promise<void> {
  const { projectsDir, isAway, envLocked, canEdit } = await readConfig();
  const field = element("input", {
    id: "velmora-settings-dir",
    class: "field",
    type: "text",
    spellcheck: "false",
    disabled: !canEdit,
  });
  field.value = projectsDir;
  const { line, say } = messageLine("velmora-settings-msg");
  const browser = makeFolderBrowser("velmora-settings-tree", (path) => {
    field.value = path;
  });
  const browse = button("Browse…", () => browser.toggle(field.value.trim()), {
    id: "velmora-settings-browse",
  });
  const save = button("Save", () => void saveFolder(), {
    type: "submit",
    form: "velmora-settings-form",
    id: "velmora-settings-save",
    class: "button button--primary",
  });
  const dialog = openDialogCard(
    "velmora-settings-dialog",
    "Server settings",
    ...(envLocked
      ? [
          notice(
            "⚠ VELMORA_PROJECTS_DIR is set in the server environment — it overrides this setting on the next server start.",
          ),
        ]
      : []),
    ...(isAway ? [notice("⚠ This folder is not there. Plug its disk in, or choose another one.")] : []),
    ...(canEdit ? [] : [notice("🔒 Settings can only be changed from the computer running the server.")]),
    element("label", { for: field.id }, "Projects folder (on the server machine)"),
    fieldRow({ id: "velmora-settings-form" }, field, ...(canEdit ? [browse] : [])),
    browser.tree,
    element(
      "p",
      { class: "vlm-dialog-hint" },
      "Absolute path. Applied immediately — existing projects stay where they are (the migration notice offers to move them). Every connected client reads projects from this folder.",
    ),
    line,
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => dialog.close(), { id: "velmora-settings-cancel" }),
      ...(canEdit ? [save] : []),
    ),
  );

  async function saveFolder(): Promise<void> {
    say("Saving…");
    try {
      const answer = await askServer<{ ok?: boolean; projectsDir: string }>("/api/server-config", {
        projectsDir: field.value.trim(),
      });
      if (!answer.ok) throw new Error();
      projectsFolder._userProjectsDir = answer.projectsDir;
      void populateProjectMenu();
      say(`✓ Projects folder set to ${answer.projectsDir}`, "good");
      setTimeout(dialog.close, CLOSE_AFTER_SAVE_MS);
    } catch (error) {
      say(`✗ ${reasonOf(error, "save failed")}`, "bad");
    }
  }
}

publish({ openServerSettingsDialog });

async function readConfig(): Promise<ServerConfig> {
  try {
    return await askServer<ServerConfig>("/api/server-config");
  } catch (error) {
    console.warn("[settings] the server's settings could not be read:", error);
    return { projectsDir: "", envLocked: false, canEdit: true };
  }
}

function notice(text: string): HTMLElement {
  return element("div", { class: "vlm-dialog-section--warning" }, text);
}
