import { publish } from "../../core/pageGlobals.ts";
import { isolateFromTransport, isTransportIsolated } from "../../core/room.ts";
import { storage } from "../../core/storage.ts";
import { joinPagesAgain } from "../../cues/pages/joinPages.ts";
import { modes } from "../../state/modes.ts";
import { isPopupOpen, showPopup } from "../../ui/popups.ts";
import { tellSwitched } from "../../ui/switches.ts";
import { initLockedScreen, isScreenLocked, lockScreen, onScreenLock } from "./screenLock.ts";

const BUTTON = "screen-lock-button";
const POPUP = "lock-options-popup";
/** Px between the popup and its button, and around it in the window. */
const GAP = 8;

/** A reload ends the lock of the transport, and keeps its isolation. */
const ISOLATED = "velmora.transportIsolated";

const byId = (id: string) => document.getElementById(id);

/** Once, before the page joins the room. */
export function initScreenLock(): void {
  if (storage.get(ISOLATED) === "1") setIsolated(true);
  const choices = { "lock-transport-btn": lockTransport, "isolate-transport-btn": isolateTransport };
  for (const [id, choose] of Object.entries({ ...choices, "lock-screen-btn": lockScreen })) {
    byId(id)?.addEventListener("click", () => {
      showPopup(POPUP, false);
      choose();
    });
  }
  document.addEventListener("click", ({ target }) => {
    const isBeside = target instanceof Element && !target.closest(`#${POPUP}, #${BUTTON}`);
    if (isBeside) showPopup(POPUP, false);
  });
  initLockedScreen();
  onScreenLock(tellSwitched);
}

/** Ends what is locked, else asks what to lock. */
export function pressLockButton(): void {
  if (isTransportLocked()) unlockTransport();
  else if (isTransportIsolated()) deisolateTransport();
  else if (!isScreenLocked()) togglePopup();
}

function togglePopup(): void {
  showPopup(POPUP, !isPopupOpen(POPUP));
  const [popup, button] = [byId(POPUP), byId(BUTTON)?.getBoundingClientRect()];
  if (!popup || !button || !isPopupOpen(POPUP)) return;
  // From where it stood, it would be squeezed into what is left of the window.
  popup.style.left = "0";
  const left = (button.left + button.right - popup.offsetWidth) / 2;
  popup.style.left = `${Math.max(GAP, Math.min(left, innerWidth - popup.offsetWidth - GAP))}px`;
  // A phone held across has less room above the button.
  const highest = innerHeight - popup.offsetHeight - GAP;
  popup.style.bottom = `${Math.max(GAP, Math.min(innerHeight - button.top + GAP, highest))}px`;
}

const isTransportLocked = (): boolean => modes.transportControlsDisabled;

/** This device's gestures and keys leave the playhead alone; the buttons of the bar still move it. */
function setLocked(isLocked: boolean): void {
  modes.transportControlsDisabled = isLocked;
  console.log(`[ScreenLock] Transport ${isLocked ? "locked" : "unlocked"}`);
  tellSwitched();
}

/** The room's transport no longer moves this device; this device still moves the room's. */
function setIsolated(isIsolated: boolean): void {
  isolateFromTransport(isIsolated);
  storage.set(ISOLATED, isIsolated ? "1" : null);
  console.log(`[ScreenLock] Transport ${isIsolated ? "isolated" : "follows the room"}`);
  tellSwitched();
}

const lockTransport = () => setLocked(true);
const unlockTransport = () => setLocked(false);
const isolateTransport = () => setIsolated(true);

export function deisolateTransport(): void {
  setIsolated(false);
  joinPagesAgain();
}

export function tellLock(): string {
  if (isTransportLocked()) return "Transport locked — click to unlock";
  if (isTransportIsolated()) return "Transport isolated — click to follow the room again";
  return "Lock screen or transport";
}

export function showLock(button: HTMLElement): void {
  button.classList.toggle("transport-locked", isTransportLocked());
  button.classList.toggle("transport-isolated", isTransportIsolated());
}

publish({
  lockTransport,
  unlockTransport,
  isTransportLocked,
  isolateTransport,
  deisolateTransport,
  isTransportIsolated,
});
