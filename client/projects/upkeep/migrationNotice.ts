import { askServer } from "../../core/askServer.ts";
import { isOnServerMachine } from "../../core/serverMachine.ts";
import { tabStorage } from "../../core/storage.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { openNoticeBar } from "../../ui/noticeBar.ts";
import { openHostConsole } from "../choose/openHostConsole.ts";
import { projectsFolder } from "../choose/projectsFolder.ts";

const DISMISSED_KEY = "velmoraMigrationDismissed";

interface Migratable {
  readonly userProjectsDir: string;
  readonly projects: readonly { readonly name: string; readonly collides?: boolean }[];
}

/** Offers to move projects out of the installation folder, which the next upgrade replaces. */
export async function checkProjectMigration(): Promise<void> {
  if (tabStorage.get(DISMISSED_KEY)) return;
  const found = await findMigratable();
  if (!found || found.names.length === 0 || !(await isOnServerMachine())) return;

  const { names, folder } = found;
  const later = button(
    "Not now",
    () => {
      tabStorage.set(DISMISSED_KEY, "1");
      notice?.bar.remove();
    },
    { id: "velmora-migrate-later" },
  );
  const move = () => {
    notice?.bar.remove();
    openHostConsole();
  };
  const now = button("Move in the server's console", move, {
    id: "velmora-migrate-now",
    class: "button button--primary",
  });
  const notice = openNoticeBar("velmora-migration-notice", [later, now]);
  const one = names.length === 1;
  notice?.message.append(
    element(
      "strong",
      {},
      `${projects(names.length)} ${one ? "is" : "are"} stored inside the Velmora installation folder`,
    ),
    ` (${names.join(", ")}). Moving ${one ? "it" : "them"} to `,
    element("code", {}, folder),
    " keeps your work safe from upgrades.",
  );
}

async function findMigratable(): Promise<{ names: string[]; folder: string } | null> {
  try {
    const { userProjectsDir, projects } = await askServer<Migratable>("/api/migratable-projects");
    projectsFolder._userProjectsDir = userProjectsDir;
    return {
      names: projects.filter(({ collides }) => !collides).map(({ name }) => name),
      folder: userProjectsDir,
    };
  } catch {
    return null;
  }
}

const projects = (count: number): string => `${count} ${count === 1 ? "project" : "projects"}`;
