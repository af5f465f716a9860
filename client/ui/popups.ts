import { makeListeners } from "../core/listeners.ts";
import { menuState } from "../state/menuState.ts";
import { isDialogOpen } from "./dialogFocus.ts";
import { registerEscapeLayer } from "./escape.ts";

/** The small sheets of class "popup" that the page holds ready. All have the same place, so one at a time is open. */
const toggled = makeListeners<[id: string, isOpen: boolean]>("[popup] What goes with it failed:");

/** Called as a popup opens or closes, by whatever. */
export const onPopup = toggled.add;

export function isPopupOpen(id: string): boolean {
  return document.getElementById(id)?.classList.contains("hidden") === false;
}

export function showPopup(id: string, isShown: boolean): void {
  if (isShown === isPopupOpen(id)) return;
  if (isShown) closePopups();
  document.getElementById(id)?.classList.toggle("hidden", !isShown);
  toggled.tell(id, isShown);
}

export const togglePopup = (id: string): void => showPopup(id, !isPopupOpen(id));

const openPopups = () => document.querySelectorAll(".popup:not(.hidden)");

function closePopups(): void {
  for (const { id } of openPopups()) showPopup(id, false);
}

registerEscapeLayer({
  id: "popup",
  tier: "popup",
  // Menus and dialogs lie above.
  isActive: () => openPopups().length > 0 && !menuState.__velmoraMenuActive && !isDialogOpen(),
  dismiss: closePopups,
});
