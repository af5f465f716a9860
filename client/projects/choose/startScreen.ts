import { publish } from "../../core/pageGlobals.ts";
import { onConnect, onMessage, send } from "../../core/room.ts";
import { identity } from "../../state/identity.ts";
import { isMusicOpen } from "../../state/openMusic.ts";
import { project as openedProject } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { showPagePart } from "../../ui/pageParts.ts";
import { openProjectByName } from "../open/openProject.ts";
import { projectNew } from "./createProject.ts";
import { projectImport } from "./importProject.ts";
import { projectPicture, wordsOf } from "./projectCard.ts";
import { fetchProjects, type ListedProject } from "./projectListing.ts";
import { closeProjectModal, openProjectsDialog } from "./projectModal.ts";
import { whyNoProjects } from "./projectsFolder.ts";
import { getRecentProjects } from "./recentProjects.ts";
import { suggestProjects } from "./suggestProjects.ts";

const HELP_ADDRESS = "/velmora/docs/";
const LOOK_AGAIN_MS = 3000;

/** The projects that somebody in the room has before them, the one opened last first. */
let openProjects: readonly string[] = [];
/** The open projects that are offered: none while nobody else is in the room. */
let inTheRoom: readonly string[] = [];
/** The screen says why it offers no projects. */
let isInTrouble = false;

/** The screen of a page without a project: what to play next, and where the rest is. */
export function showSplashScreen(): void {
  const splash = document.getElementById("splash");
  if (!splash) return;
  splash.classList.remove("hidden");
  splash.style.removeProperty("display");
  tellRoom();
  void fillSuggestions();
}

/** The start screen with the reason why a project did not open. */
export function showLoadFailure(reason: string): void {
  showSplashScreen();
  setMessage(reason);
}

export function hideSplashScreen(): void {
  closeProjectModal();
  setSplashVisibility(false);
  setMessage("");
}

/** It can lie over an open score as well. */
export const isStartScreenShown = (): boolean =>
  document.getElementById("splash")?.checkVisibility() === true;

export function toggleSplashScreen(): void {
  const splash = document.getElementById("splash");
  setSplashVisibility(!splash || splash.style.display === "none" || splash.classList.contains("hidden"));
}

export function openHelp(): void {
  window.open(HELP_ADDRESS, "_blank", "noopener");
}

export function initStartScreen(): void {
  showPagePart("help");
  const actions: Readonly<Record<string, () => void>> = {
    "new-project-btn": projectNew,
    "browse-projects-btn": () => void openProjectsDialog("projects"),
    "browse-demos-btn": () => void openProjectsDialog("demos"),
    "import-project-btn": projectImport,
    "open-tutorial-btn": openHelp,
  };
  for (const [id, action] of Object.entries(actions))
    document.getElementById(id)?.addEventListener("click", action);
}

/** Who waits at the start screen sees the piece as soon as the others have opened it. */
function followRoom(): void {
  const now = identity.clients.length > 1 ? openProjects : [];
  if (`${now}` === `${inTheRoom}`) return;
  inTheRoom = now;
  if (isStartScreenShown()) void fillSuggestions();
}

onMessage("sync", ({ state }) => {
  openProjects = state?.openProjects ?? [];
  followRoom();
});
onMessage("client_list", followRoom);
onConnect(() => {
  if (!isStartScreenShown()) return;
  tellRoom();
  if (isInTrouble) void fillSuggestions();
});

publish({ showSplashScreen, hideSplashScreen, toggleSplashScreen });

function setSplashVisibility(show: boolean): void {
  const splash = document.getElementById("splash");
  if (!splash) {
    console.error("[Splash] Missing #splash element");
    return;
  }
  splash.style.display = show ? "flex" : "none";
  splash.classList.toggle("hidden", !show);
  setDisplay("scoreContainer", show ? "none" : "block");
  setDisplay("controls", show ? "none" : "flex");
  tellRoom();
  if (show) void fillSuggestions();
}

/** Tells the room who waits here: they play nothing, although their last piece may lie open behind this screen. */
function tellRoom(): void {
  send("start_screen", { isShown: isStartScreenShown() });
}

function setDisplay(id: string, display: string): void {
  const target = document.getElementById(id);
  if (target) target.style.display = display;
}

function setMessage(text: string): void {
  const message = document.getElementById("splash-message");
  if (!message) return;
  message.textContent = text;
  message.classList.toggle("hidden", !text);
}

async function fillSuggestions(): Promise<void> {
  const place = document.getElementById("splash-projects");
  if (!place) return;
  try {
    const suggestions = suggestProjects(await fetchProjects(), getRecentProjects(), inTheRoom);
    place.replaceChildren(...suggestions.map(({ project, why }) => projectCard(project, why)));
    const reason = await whyNoProjects();
    tellTrouble(reason);
    // Their disk may come back while people wait here.
    if (reason) setTimeout(() => isStartScreenShown() && void fillSuggestions(), LOOK_AGAIN_MS);
  } catch (error) {
    console.error("[Splash] Failed to fetch projects:", error);
    place.replaceChildren();
    tellTrouble(
      "The server does not answer. Check that it is running and that this device is on its network.",
    );
  }
}

/** Why there are no projects; empty once there are. */
function tellTrouble(reason: string): void {
  if (reason || isInTrouble) setMessage(reason);
  isInTrouble = reason !== "";
}

function projectCard(project: ListedProject, why: string): HTMLElement {
  const { name } = project;
  const { heading, line } = wordsOf(project);
  const card = element(
    "button",
    { type: "button", class: "splash-project" },
    projectPicture(project),
    element(
      "span",
      { class: "splash-project-words" },
      element("span", { class: "splash-project-why" }, why),
      element("span", { class: "splash-project-name" }, heading),
      element("span", { class: "project-line" }, line),
    ),
  );
  card.addEventListener("click", () => {
    // It waits behind this screen, where the performer has left it.
    if (name === openedProject.currentProject && isMusicOpen()) hideSplashScreen();
    else void openProjectByName(name);
  });
  return card;
}

registerEscapeLayer({
  id: "start-screen",
  tier: "panel",
  isActive: () => isMusicOpen() && isStartScreenShown(),
  dismiss: hideSplashScreen,
});
