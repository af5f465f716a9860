/** The server's own page: what the host machine sees and decides. Guests may read it. */
import "../../core/olderBrowsers.ts";
import { showAddresses } from "./addresses.ts";
import { lookUp, showSign } from "./askRoute.ts";
import { offerLauncher } from "./launcher.ts";
import { checkMigration, forbidMigration, wireMigration } from "./migration.ts";
import { showOscPorts, wireOscPorts } from "./oscPorts.ts";
import { showProjectsFolder, wireProjectsFolder } from "./projectsFolder.ts";
import { wireRestart } from "./restart.ts";
import type { ServerConfig } from "./serverConfig.ts";
import { initServerLog } from "./serverLog.ts";
import { offerUpdates } from "./updates.ts";

document.getElementById("open-app")!.addEventListener("click", () => window.open("/", "_blank"));
wireRestart();
wireProjectsFolder();
wireOscPorts();
wireMigration();

await showSign().catch((error) => console.warn("[console] The server does not know this browser:", error));
void showAddresses();
void lookUp<ServerConfig>("/api/server-config", (config) => {
  if (config.canEdit === false) {
    forbidMigration();
    document.getElementById("restart-btn")!.classList.add("hidden");
  }
  showProjectsFolder(config);
  showOscPorts(config.osc, config.canEdit !== false);
});
void checkMigration();
offerLauncher();
offerUpdates();
initServerLog();
