/** The server's own page: what the host machine sees and decides. Guests may read it. */
import "../../core/olderBrowsers.ts";
import { storage } from "../../core/storage.ts";
import { type ServerInfo, showAddresses } from "./addresses.ts";
import { askRoute, lookUp } from "./askRoute.ts";
import { offerAudioFolder } from "./audioFolder.ts";
import { offerLauncher } from "./launcher.ts";
import { checkMigration, forbidMigration, wireMigration } from "./migration.ts";
import { showOscPorts, wireOscPorts } from "./oscPorts.ts";
import { showProjectsFolder, wireProjectsFolder } from "./projectsFolder.ts";
import { wireRestart } from "./restart.ts";
import type { ServerConfig } from "./serverConfig.ts";
import { initServerLog } from "./serverLog.ts";
import { isWithinReach, tellOfTunnel } from "./tunnel.ts";
import { offerUpdates } from "./updates.ts";

/**
 * A failed request gives an empty object, which has no console address, so the page goes on to
 * showConsole.
 */
const server = await askRoute<ServerInfo>("/api/server-info").catch((): Partial<ServerInfo> => ({}));
if (server.console && (await isWithinReach(server.console, server.port))) {
  const isDark = storage.get("velmora-dark-mode") === "true";
  // Storage belongs to one origin, so the choice of dark or light travels in the hash. With
  // replace, the Back button does not return to this page and get sent on again.
  location.replace(`${server.console}#${isDark ? "dark" : "light"}`);
} else {
  showConsole();
  if (server.console) tellOfTunnel(server.console);
}

function showConsole(): void {
  wireRestart();
  wireProjectsFolder();
  wireOscPorts();
  wireMigration();

  // The requests are not awaited, so a slow route does not hold up the sections after it.
  void showAddresses();
  void lookUp<ServerConfig>("/api/server-config", (config) => {
    // Only an explicit false makes the console read-only, here and for the ports below. If the
    // whole request fails, none of this runs and the sound folder is not offered.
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
