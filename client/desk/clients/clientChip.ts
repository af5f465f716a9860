/*
 * Builds the button that stands for one client and keeps its look in step with selectedClients.
 * That set is shared and holds names, so a chip built anew shows a choice made on an earlier one.
 * A click changes the set, redraws this chip and then calls onSelected, so the caller finds the
 * new choice in place.
 */
import { isHearAllClient } from "../../engine/roles.ts";
import { type RoomClient, selectedClients } from "../../state/identity.ts";
import { element } from "../../ui/element.ts";
import { clientDot } from "./clientDot.ts";
import { openClientEditModal } from "./identityDialog.ts";

const DOUBLE_CLICK_MS = 300;

interface ChipLook {
  readonly color: string;
  readonly isOwn: boolean;
  /** Called as the client is chosen for sounds, or no longer. */
  onSelected(): void;
}

/** A client in the panel: a click chooses it for targeted cues, and two on one's own chip rename it. */
export function chipOf(client: RoomClient, { color, isOwn, onSelected }: ChipLook): HTMLElement {
  const { name, leader, oscSource } = client;
  const hearsAll = isOwn && isHearAllClient();
  const chip = element(
    "button",
    { type: "button", class: "client-chip", title: titleOf(client, isOwn, hearsAll) },
    clientDot(color),
    element("span", { class: "client-name" }, name),
  );
  if (leader || oscSource) {
    const badge = `${leader ? "★" : ""}${oscSource ? "♪" : ""}`;
    chip.append(element("span", { class: "client-badge" }, badge));
  }
  if (isOwn) chip.append(element("span", { class: "client-tag" }, hearsAll ? "all" : "you"));
  chip.classList.toggle("is-you", isOwn);
  chip.classList.toggle("reviewer", hearsAll);
  chip.style.setProperty("--client-colour", color);

  const showSelected = () => {
    chip.classList.toggle("selected", selectedClients.has(name));
    chip.setAttribute("aria-pressed", String(selectedClients.has(name)));
  };
  showSelected();
  // Minus infinity makes the distance to the first click infinite, so that one never counts as the
  // second of a pair.
  let lastClick = Number.NEGATIVE_INFINITY;
  chip.addEventListener("click", ({ timeStamp }) => {
    // On one's own chip, clicks at 1000 and 1250 are 250 apart and open the dialog; at exactly 300
    // they are two single clicks.
    if (isOwn && timeStamp - lastClick < DOUBLE_CLICK_MS) {
      // Forgets the pair, so a quick third click starts afresh.
      lastClick = Number.NEGATIVE_INFINITY;
      openClientEditModal();
      return;
    }
    lastClick = timeStamp;
    // delete answers whether the name was there; only if it was not is it added.
    if (!selectedClients.delete(name)) selectedClients.add(name);
    showSelected();
    onSelected();
  });
  return chip;
}

/**
 * For one's own chip as leader this gives "Ada (you) — sync leader · double-click to rename". An
 * oscOutput left undefined adds no role, since only false counts.
 */
function titleOf({ name, leader, oscSource, oscOutput }: RoomClient, isOwn: boolean, hearsAll: boolean) {
  const roles = [
    leader && "sync leader",
    oscSource && "OSC source",
    oscOutput === false && "OSC output off",
    hearsAll && "not a part in this score — hears everything",
  ].filter(Boolean);
  const who = isOwn ? `${name} (you)` : name;
  return `${who}${roles.length > 0 ? ` — ${roles.join(", ")}` : ""}${isOwn ? " · double-click to rename" : ""}`;
}
