import { readPreferences } from "../../../common/preferences/preferences.ts";
import { isProjectName } from "../../../common/projectName.ts";
import { publish, publishState } from "../../core/pageGlobals.ts";
import { send } from "../../core/room.ts";
import { settleServerClock } from "../../core/serverClock.ts";
import { storage, tabStorage } from "../../core/storage.ts";
import { announce } from "../../core/windowEvents.ts";
import { updatePagePickerUI } from "../../cues/pages/pagePicker.ts";
import { loadPreferences } from "../../files/preferencesFile.ts";
import { mayHold, NoSuchProject, readProjectContents } from "../../files/projectContents.ts";
import { loadProjectExtensions } from "../../files/projectExtensions.ts";
import { preferServedCopy, readProjectFile } from "../../files/projectFiles.ts";
import { noteSource } from "../../score/drawingSource.ts";
import { preloadReuseBlocksFromPages } from "../../score/macros/reuseBlocks.ts";
import { applyWideScrollLayout, mountScore, shapeScore } from "../../score/mountScore.ts";
import { buildPageRegistryFromDirIndex, pageRegistry } from "../../score/pageRegistry.ts";
import { parseScore } from "../../score/parseScore.ts";
import type { ScrollDirection } from "../../score/scoreShape.ts";
import { projectLoaded } from "../../state/afterLoad.ts";
import { leavePiece } from "../../state/followedProject.ts";
import { holdPreferences } from "../../state/preferences.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { forgetScoreSize } from "../../transport/jumps/placement.ts";
import { setPlaying } from "../../transport/playState.ts";
import { suppressCues } from "../../transport/silentFrames.ts";
import { hideLoader, showLoader, updateLoader } from "../../ui/loadOverlay.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { recordRecentProject } from "../choose/recentProjects.ts";
import { hideSplashScreen, showLoadFailure } from "../choose/startScreen.ts";
import { watchForSaves } from "../saved/scoreWatcher.ts";
import { followToOpened } from "../saved/takeUpSave.ts";
import { chooseScoreFile, listScoreFiles } from "./chooseScoreFile.ts";
import { initializeSVG } from "./initializeSVG.ts";
import { takePlace, takeSpeed, tellOpening, tellScoreMeta } from "./joinTransport.ts";
import { describeLoadFailure } from "./loadFailure.ts";
import { registerProjectLoader } from "./openProject.ts";
import { showOwnPage } from "./ownPageView.ts";
import { refreshAllPagesMenu } from "./pagesMenu.ts";
import { warnOfReservedIds } from "./reservedIds.ts";
import { takeScrollDirection } from "./scrollDirection.ts";
import { chooseStartPage } from "./startPage.ts";

const LAST_PROJECT_KEY = "velmora_lastProject";

let loading = false;

/** Turns a project's name into a running score, one load at a time. Answers whether it is there, and shows why not. */
export async function loadProject(name: string, { resetOnLoad = false } = {}): Promise<boolean> {
  if (loading) {
    console.warn("[loadProject] ⏳ Load already in progress — ignoring:", name);
    return false;
  }
  loading = true;
  let opened = name;
  project._projectLoaded = false;
  showLoader(name);
  suppressCues(true);
  setPlaying(false, "project");
  try {
    await prepareProject(name, resetOnLoad);
    hideSplashScreen();
    updateLoader("Ready", 100);
    opened = project.currentProject ?? name;
    recordRecentProject(opened);
    return true;
  } catch (error) {
    console.error(`[loadProject] ❌ Failed to load project "${name}":`, error);
    showLoadFailure(describeLoadFailure(name, error));
    // A name that was never there would stand in the menu for good.
    if (!(error instanceof NoSuchProject)) recordRecentProject(name);
    return false;
  } finally {
    suppressCues(false);
    loading = false;
    hideLoader();
    project._projectLoaded = true;
    settleServerClock();
    projectLoaded.tell({ project: opened });
    if (mayHold("extensions/")) void loadProjectExtensions(opened);
  }
}

async function prepareProject(name: string, resetOnLoad: boolean): Promise<void> {
  if (!isProjectName(name)) throw new NoSuchProject(name);
  await preferServedCopy(name);
  const [scoreFiles, folder] = await Promise.all([listScoreFiles(name), readProjectContents(name)]);
  if (folder !== name) return prepareProject(folder, resetOnLoad);
  // What the tab showed before a reload counts as well.
  const before = project.currentProject ?? tabStorage.get(LAST_PROJECT_KEY) ?? name;
  const isSwitch = resetOnLoad || before !== name;
  if (isSwitch && project.currentProject) leavePiece();
  project.currentProject = name;
  tabStorage.set(LAST_PROJECT_KEY, name);
  announce("velmora-project-loaded", { project: name });
  updateLoader("Cleaning up previous project...", 5);
  const opening = reachMoment("opening");
  const reading = loadPreferences((fault) => showNotice(`This score opens without its settings. ${fault}`));
  await opening;
  if (isSwitch) storage.set(`velmora_lastPos_${name}`, null);
  tellOpening(name, before, isSwitch);
  send("get_repeat_state", {});

  updateLoader("Loading preferences...", 15);
  const stored = await reading;
  holdPreferences(stored);
  takeSpeed();
  history.replaceState({ project: name }, "", addressOf(name));

  updateLoader("Loading reusable blocks...", 25);
  const pagesListed = buildPageRegistryFromDirIndex(name);
  if (mayHold("pages/")) await preloadReuseBlocksFromPages();

  updateLoader("Loading score...", 30);
  const { defaultViewMode: viewMode, defaultPage, startPage } = readPreferences(stored);
  let isByPages = viewMode === "page";
  const file = chooseScoreFile(name, scoreFiles);
  project.scrollModeAvailable = false;
  try {
    if (!isByPages || mayHold(file)) {
      await openScore(file, takeScrollDirection(stored));
      project.scrollModeAvailable = true;
    }
  } catch (error) {
    await pagesListed;
    // A folder with pages alone needs no preferences that say so.
    isByPages ||= !mayHold(file) && Object.keys(pageRegistry() ?? {}).length > 0;
    if (!isByPages) throw error;
    console.warn("[loadProject] The score of this page project cannot be read:", error);
  }
  if (!project.scrollModeAvailable)
    console.log("[loadProject] No score.svg found — pure page mode, scroll unavailable.");
  await pagesListed;
  showProjectPages();
  updateLoader("Initializing playback...", 85);
  takePlace(name, isSwitch);
  if (isByPages) showOwnPage(startPageOf(defaultPage, startPage));
  await reachMoment("playable");
}

async function openScore(file: string, wish: ScrollDirection): Promise<void> {
  const container = document.getElementById("scoreContainer");
  if (!container) throw new Error("Could not find #scoreContainer in the DOM.");
  const { text, version, saved } = await readProjectFile(file);
  // Also a drawing that turns out to be damaged: its composer mends it, and every screen shows it.
  watchForSaves(file, version);
  const drawing = parseScore(text);
  noteSource(drawing, { file, text });
  warnOfReservedIds(drawing);
  forgetScoreSize();
  const svg = mountScore(container, drawing);
  shapeScore(svg, wish, saved);
  followToOpened(text, saved);
  tellScoreMeta();
  await initializeSVG(svg);
}

function startPageOf(...wishes: readonly string[]): string {
  const asked = new URLSearchParams(location.search).get("page");
  return chooseStartPage([asked, ...wishes], project.projectPages);
}

/** Lists the project's pages anew, for the menu and for whoever turns them. */
async function refreshProjectPages(name = project.currentProject): Promise<readonly string[]> {
  await buildPageRegistryFromDirIndex(name);
  return showProjectPages();
}

function showProjectPages(): readonly string[] {
  project.projectPages = Object.keys(pageRegistry() ?? {});
  refreshAllPagesMenu();
  updatePagePickerUI();
  return project.projectPages;
}

function addressOf(name: string): string {
  const address = new URL(location.href);
  // The page belongs to the project that the address named until now.
  if (address.searchParams.get("project") !== name) address.searchParams.delete("page");
  address.searchParams.set("project", name);
  return address.href;
}

registerProjectLoader({ load: loadProject, isLoading: () => loading, refreshPages: refreshProjectPages });
publishState({ mode: { get: () => "scroll" } });
publish({ loadProject, refreshProjectPages, applyWideScrollLayout });
