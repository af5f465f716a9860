/*
 * Shows and changes the folder that holds the projects. showProjectsFolder fills the page from the
 * server's configuration and may set `firstRun`, which steers the rest: while it is true, a folder
 * picked in the browser is saved at once; otherwise a pick only fills the field until the save
 * button is clicked. saveFolder ends that state once the server has answered, then has the
 * projects to migrate looked up again.
 */
import { attempt, lookUp, order } from "./askRoute.ts";
import { makeFolderBrowser } from "./folderBrowser.ts";
import { messageLine } from "./message.ts";
import { checkMigration } from "./migration.ts";
import type { ServerConfig } from "./serverConfig.ts";

const field = document.querySelector<HTMLInputElement>("#dir")!;
const firstRunSection = document.getElementById("firstrun-section")!;
const buttons = {
  browse: document.getElementById("browse")!,
  save: document.getElementById("save")!,
  chooseFirst: document.getElementById("firstrun-choose")!,
  takeDefault: document.getElementById("firstrun-default")!,
};
const saySettings = messageLine("settings-msg");
const sayFirstRun = messageLine("firstrun-msg");
const sayWhere = messageLine("dir-away");

/** True while no projects folder was ever chosen. */
let firstRun = false;

export function wireProjectsFolder(): void {
  const browser = makeFolderBrowser("tree", (path) => {
    field.value = path;
    if (firstRun) void saveFolder(path);
  });
  document.getElementById("settings-msg")!.before(browser.tree);
  // The folder offered at first is not made yet: the server then shows where it would lie.
  const browse = () => browser.toggle(firstRun ? "" : field.value.trim());
  buttons.browse.addEventListener("click", browse);
  buttons.chooseFirst.addEventListener("click", browse);
  buttons.save.addEventListener("click", () => saveFolder(field.value.trim()));
  buttons.takeDefault.addEventListener("click", () =>
    saveFolder(document.getElementById("firstrun-default-path")!.textContent),
  );
}

/**
 * The cases exclude each other from the top down: no right to edit, then a folder set by the
 * environment, then the first run. `canEdit` and `chosen` are compared with false, so a
 * configuration that lacks them counts as editable and as chosen.
 */
export function showProjectsFolder({
  projectsDir = "",
  isAway,
  defaultDir = "",
  canEdit,
  envLocked,
  chosen,
}: Partial<ServerConfig>): void {
  field.value = projectsDir;
  sayAway(isAway);
  if (canEdit === false) {
    field.disabled = true;
    buttons.browse.classList.add("hidden");
    buttons.save.classList.add("hidden");
    document.getElementById("dir-hint")!.classList.add("hidden");
    saySettings("🔒 Settings can only be changed on the computer running the server.", "warning");
    return;
  }
  if (envLocked) {
    saySettings(
      "⚠ VELMORA_PROJECTS_DIR is set in the environment — it overrides this on next start.",
      "warning",
    );
    return;
  }
  if (chosen !== false) return;
  firstRun = true;
  document.getElementById("firstrun-default-path")!.textContent = defaultDir;
  firstRunSection.classList.remove("hidden");
  firstRunSection.scrollIntoView({ block: "nearest" });
}

const LOOK_AGAIN_MS = 3000;

/** Says so for as long as it is. */
function sayAway(isAway = false): void {
  sayWhere(isAway ? "⚠ This folder is not there. Plug its disk in, or choose another one." : "", "warning");
  // Each answer calls sayAway again, which plans the next look 3 seconds later only if the folder
  // is still away. An answer that it is back clears the line and ends the chain.
  const lookAgain = () => lookUp<ServerConfig>("/api/server-config", (config) => sayAway(config.isAway));
  if (isAway) setTimeout(lookAgain, LOOK_AGAIN_MS);
}

function saveFolder(projectsDir: string): Promise<void> {
  // Picked before the request: a first run that fails is told of in its own section, while a
  // success hides that section and reports in the settings.
  const say = firstRun ? sayFirstRun : saySettings;
  say("Saving…");
  const save = async () => {
    const saved = await order<ServerConfig>("/api/server-config", { projectsDir });
    // The field takes the path from the answer, which need not read like the one sent.
    field.value = saved.projectsDir ?? "";
    firstRun = false;
    firstRunSection.classList.add("hidden");
    saySettings(`✓ Projects folder set to ${field.value}`, "success");
    sayAway();
    void checkMigration();
  };
  return attempt(say, save, "save failed");
}
