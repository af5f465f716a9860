/** The server's own page: what the host machine sees and decides. Guests may read it. */
import "../../core/olderBrowsers.ts";
import { findHostConsole } from "../../core/hostConsole.ts";
import { storage } from "../../core/storage.ts";
import { showAddresses } from "./addresses.ts";
import { lookUp } from "./askRoute.ts";
import { offerAudioFolder } from "./audioFolder.ts";
import { offerLauncher } from "./launcher.ts";
import { checkMigration, forbidMigration, wireMigration } from "./migration.ts";
import { showOscPorts, wireOscPorts } from "./oscPorts.ts";
import { showProjectsFolder, wireProjectsFolder } from "./projectsFolder.ts";
import { wireRestart } from "./restart.ts";
import type { ServerConfig } from "./serverConfig.ts";
import { initServerLog } from "./serverLog.ts";
import { offerUpdates } from "./updates.ts";

const hosts = await findHostConsole().catch(() => undefined);
if (hosts) {
  const isDark = storage.get("velmora-dark-mode") === "true";
  location.replace(`${hosts}#${isDark ? "dark" : "light"}`);
} else showConsole();

function showConsole(): void {
  wireRestart();
  wireProjectsFolder();
  wireOscPorts();
  wireMigration();

  void showAddresses();
  void lookUp<ServerConfig>("/api/server-config", (config) => {
    if (config.canEdit === false) {
      forbidMigration();
      document.getElementById("restart-btn")!.classList.add("hidden");
    } else offerAudioFolder();
    showProjectsFolder(config);
    showOscPorts(config.osc, config.canEdit !== false);
  });
  void checkMigration();
  offerLauncher();
  offerUpdates();
  initServerLog();
}
