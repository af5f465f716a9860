import { dropMarkerByHand, toggleMarkersVisibility } from "../../contributions/markers/markers.ts";
import { openClientEditModal } from "../clients/identityDialog.ts";
import { pressLockButton } from "../lock/lockButton.ts";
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
    run: dropMarkerByHand,
  },
  markers: {
    key: "M",
    label: "Toggle marker visibility",
    run: () => toggleMarkersVisibility(),
  },
  returnDragged: { label: "Put dragged shapes back", run: returnDragged },
  rehearsalMarks: {
    key: "r",
    label: "Rehearsal marks",
    button: "rehearsal-marks-button",
    run: toggleRehearsalPopup,
  },
  lock: {
    label: "Lock screen or transport",
    button: "screen-lock-button",
    menu: false,
    run: pressLockButton,
  },
} satisfies Readonly<Record<string, Action>>;
