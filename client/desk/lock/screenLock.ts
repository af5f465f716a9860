import { readPreferences } from "../../../common/preferences/preferences.ts";
import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import { tabStorage } from "../../core/storage.ts";
import { onReopening } from "../../projects/saved/reopenScore.ts";
import { isAudioAwake } from "../../sound/graph/audioContext.ts";
import { performerName } from "../../state/identity.ts";
import { onPreference } from "../../state/preferences.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { goOnHoldingHistory, holdHistory, releaseHistory } from "./holdHistory.ts";
import { startKeepAlive, stopKeepAlive } from "./keepAlive.ts";
import { watchOwnerTaps } from "./ownerTaps.ts";
import { forceUnlockAudioContext } from "./unlockAudio.ts";

/** For a device in a pocket: a sheet over the window takes each touch until its owner taps twice. Keys and pedals go on. */
let isLocked = false;

/** Kept while the page reloads by itself: whoever carries the device has not opened it. */
const LOCKED = "velmora.screenLocked";

const toggled = makeListeners("[ScreenLock] What goes with the lock failed:");

export const onScreenLock = toggled.add;
export const isScreenLocked = (): boolean => isLocked;

const byId = (id: string) => document.getElementById(id);

export function initLockedScreen(): void {
  const overlay = byId("screen-lock-overlay");
  const unlock = byId("unlock-screen-btn");
  if (overlay && unlock) watchOwnerTaps(overlay, unlock, unlockScreen);
  byId("unlock-audio-btn")?.addEventListener("click", () => void unlockAudioOnly());
  document.addEventListener("focusin", freeKeys);
  if (tabStorage.get(LOCKED) === null) return;
  goOnHoldingHistory();
  lockScreen();
}

export function lockScreen(): void {
  const overlay = byId("screen-lock-overlay");
  if (!overlay) return;
  describeProject();
  showAudio(false);
  overlay.classList.remove("hidden");
  setLocked(true);
  startKeepAlive();
}

function describeProject(): void {
  const { projectTitle, projectAuthor, projectDescription } = readPreferences(project.velmoraPrefs);
  const lines = {
    "lock-project-title": projectTitle,
    "lock-project-author": projectAuthor,
    "lock-project-description": projectDescription,
    "lock-client-name": `Role: ${performerName()}`,
  };
  for (const [id, text] of Object.entries(lines)) {
    const line = byId(id);
    if (line) line.textContent = text;
  }
}

/** Opens at once: a browser may ask for something before it lets sound be heard, and the score is needed now. */
async function unlockScreen(): Promise<void> {
  const overlay = byId("screen-lock-overlay");
  if (!overlay) return;
  stopKeepAlive();
  overlay.classList.add("hidden");
  setLocked(false);
  if (!isAudioAwake()) await forceUnlockAudioContext();
}

/** Lets sound be heard, and leaves the screen locked. */
async function unlockAudioOnly(): Promise<void> {
  if (!(await forceUnlockAudioContext())) return;
  showAudio(true);
  if (isLocked) startKeepAlive();
}

/** Pedals send keys. On a locked screen they belong to the score, and press no button and fill no field. */
function freeKeys(): void {
  if (isLocked && document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

function showAudio(isUnlocked: boolean): void {
  const button = byId("unlock-audio-btn");
  button?.classList.toggle("audio-unlocked", isUnlocked);
  const label = button?.querySelector("span");
  if (label) label.textContent = isUnlocked ? "Audio Unlocked" : "Unlock Audio";
}

function setLocked(isOn: boolean): void {
  isLocked = isOn;
  freeKeys();
  if (isOn) holdHistory();
  else releaseHistory();
  console.log(`[ScreenLock] Screen ${isOn ? "locked" : "unlocked"}`);
  toggled.tell();
}

/** A project can ask for a touch before it begins, so that every device is heard from the first sound on. */
function applyRequireAudioUnlock(isRequired: boolean): void {
  if (isRequired) lockScreen();
}

let wasRequired = false;

onProject("opening", () => {
  wasRequired = false;
  tabStorage.set(LOCKED, null);
});
onReopening(() => {
  if (isLocked) tabStorage.set(LOCKED, "1");
});
// Another setting that is changed during a performance locks nobody out.
onPreference("requireAudioUnlock", (isRequired) => {
  if (!wasRequired) applyRequireAudioUnlock(isRequired);
  wasRequired = isRequired;
});
for (const key of ["projectTitle", "projectAuthor", "projectDescription"] as const)
  onPreference(key, () => isLocked && describeProject());
publish({ lockScreen, unlockScreen, unlockAudioOnly, isScreenLocked, applyRequireAudioUnlock });
