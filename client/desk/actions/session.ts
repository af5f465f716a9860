/*
 * Ties functions of the session to the labels, keys and buttons by which performers reach them.
 * The rows keep no state: tooltip, look and isOn are functions that ask the owning modules, and
 * showAction calls them while wiring and again after each tellSwitched. A module that changes its
 * state must therefore tell so, or its button keeps the old look.
 */
import {
  dropMarkerByHand,
  getMarkersVisible,
  toggleMarkersVisibility,
} from "../../contributions/markers/markers.ts";
import {
  isPointerShareEnabled,
  tintWhileSharing,
  togglePointerShare,
} from "../../contributions/pointers/pointerShare.ts";
import { isThisAudioMaster, setAudioMaster } from "../clients/audioMaster.ts";
import { openClientEditModal } from "../clients/identityDialog.ts";
import { strikeHiddenMarks } from "../drawnNotes.ts";
import { pressLockButton, showLock, tellLock } from "../lock/lockButton.ts";
import { isScreenLocked } from "../lock/screenLock.ts";
import { showSync, tellSync, toggleNetworkSync } from "../networkSync.ts";
import { toggleRehearsalPopup } from "../rehearsal/rehearsalUI.ts";
import { returnDragged } from "../returnDragged.ts";
import type { Action } from "./action.ts";

/** What belongs to this performance: who plays, and the places that performers find in the score. */
export const SESSION = {
  identity: {
    label: "My name and color",
    anywhere: true,
    run: openClientEditModal,
  },
  dropMarker: {
    key: "m",
    label: "Drop marker at playhead",
    button: "drop-marker-button",
    tooltip: "Drop a marker at the playhead",
    run: dropMarkerByHand,
  },
  markers: {
    key: "M",
    label: "Toggle marker visibility",
    button: "toggle-markers-button",
    // A function, because a string would be fixed when the table is built and could not follow the
    // state.
    tooltip: () => (getMarkersVisible() ? "Hide Markers" : "Show Markers"),
    // Sets the class that isOn would set. As the row has no isOn, showAction touches neither this
    // class nor aria-pressed.
    look: (button) => button.classList.toggle("active", getMarkersVisible()),
    run: () => toggleMarkersVisibility(),
  },
  returnDragged: { label: "Put dragged shapes back", run: returnDragged },
  rehearsalMarks: {
    key: "r",
    label: "Rehearsal marks",
    button: "rehearsal-marks-button",
    tooltip: "Rehearsal Marks — jump to a mark",
    look: strikeHiddenMarks,
    run: toggleRehearsalPopup,
  },
  lock: {
    label: "Lock screen or transport",
    button: "screen-lock-button",
    tooltip: tellLock,
    look: showLock,
    isOn: isScreenLocked,
    menu: false,
    run: pressLockButton,
  },
  networkSync: {
    label: "Connection to the group",
    button: "ws-toggle-button",
    tooltip: tellSync,
    look: showSync,
    menu: false,
    run: toggleNetworkSync,
  },
  sharePointer: {
    label: "Share pointer position",
    button: "share-pointer-button",
    // As the title changes with the state, showAction sets the active class from isOn but leaves
    // out aria-pressed.
    tooltip: () => (isPointerShareEnabled() ? "Sharing pointer (click to stop)" : "Share pointer position"),
    look: tintWhileSharing,
    menu: false,
    isOn: isPointerShareEnabled,
    run: togglePointerShare,
  },
  audioMaster: {
    label: "Audio master",
    button: "audio-master-button",
    tooltip: "Audio master — tells the score's scripts that this device plays for all",
    menu: false,
    isOn: isThisAudioMaster,
    // Asks at the press, not when the table is built: false becomes true, and the next press
    // brings false again. setAudioMaster then tells the switch, which redraws the button.
    run: () => setAudioMaster(!isThisAudioMaster()),
  },
} satisfies Readonly<Record<string, Action>>;
