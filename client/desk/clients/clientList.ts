/*
 * Keeps the bar's client menu in step with the room. A message or a changed preference leads to
 * showClients, which drops namesakes and compares what would be seen with `shown`. On a difference
 * it settles this page's colour, sets the audio master and builds the whole menu anew. Place in
 * the filtered list matters throughout: colours are spread by it, and chips and dots take theirs
 * from it.
 */
import { publish } from "../../core/pageGlobals.ts";
import { onMessage } from "../../core/room.ts";
import { isHearAllClient } from "../../engine/roles.ts";
import { identity, ownColor, type RoomClient, selectedClients } from "../../state/identity.ts";
import { onPreference } from "../../state/preferences.ts";
import { closeDropdowns, initVelmoraDropdown } from "../../ui/dropdowns.ts";
import { element } from "../../ui/element.ts";
import { setAudioMaster } from "./audioMaster.ts";
import { chipOf } from "./clientChip.ts";
import { clientDot } from "./clientDot.ts";
import { settleIdentity, yieldColor } from "./ownIdentity.ts";
import { CLIENT_COLORS, spreadColors } from "./spreadColors.ts";

/** How many dots the bar shows at most, however many performers there are. */
const DOTS = 3;

/** What the bar shows: the room says the same again and again, and an open panel stays as it is then. */
let shown = "";

/** Once, before the page joins the room. */
export function initClientUI(): void {
  // Comes first, since isOwn compares each listed name with the one settled here.
  settleIdentity();
  onMessage("client_list", showClients);
  // The project says which names are parts.
  onPreference("playbackClientNames", showClients);
}

function showClients(): void {
  const container = document.getElementById("client-list");
  // `shown` is still untouched here, so a later call with a container draws even if the list is
  // the same.
  if (!container) return;
  const clients = withoutNamesakes(identity.clients);
  // Counted before namesakes are dropped: two windows of one name give one chip, yet neither is
  // alone.
  const isAlone = identity.clients.length === 1;
  const look = JSON.stringify([
    isAlone,
    isHearAllClient(),
    ...clients.map(({ name, color, leader, oscSource, oscOutput }) => [
      name,
      color,
      leader,
      oscSource,
      oscOutput !== false,
    ]),
  ]);
  if (look === shown) return;
  shown = look;
  // Before menuOf, which asks ownColor() for this client's dot and chip.
  settleColor(clients);
  setAudioMaster(isAlone && clients.some(isOwn));
  if (container.querySelector(".open")) closeDropdowns();
  container.replaceChildren(menuOf(clients));
}

/** The first of a name stands for all: two windows of one browser are one performer. */
function withoutNamesakes(clients: readonly RoomClient[]): RoomClient[] {
  // A Map keeps the order of first arrival, which spreadColors needs. Names A, B, A and an empty
  // one give A, B.
  const byName = new Map<string, RoomClient>();
  for (const client of clients) {
    if (byName.has(client.name))
      console.warn("[clients] duplicate name in client_list ignored:", client.name);
    else if (client.name) byName.set(client.name, client);
  }
  return [...byName.values()];
}

function settleColor(clients: readonly RoomClient[]): void {
  const place = clients.findIndex(isOwn);
  // A list that was sent before the room knew this name says nothing of it.
  if (place < 0) return;
  // This page's own colour counts rather than the one listed. A missing colour becomes an empty
  // string, so that places still match those in `clients`.
  const colors = clients.map((client) => (isOwn(client) ? ownColor() : (client.color ?? "")));
  const color = spreadColors(colors)[place];
  // Each page acts on its own place alone. An unchanged colour sends nothing, so a settled room
  // stays quiet.
  if (color && color !== colors[place]) yieldColor(color);
}

const isOwn = ({ name }: RoomClient): boolean => name === identity.localClientName;

function colorOf(client: RoomClient, place: number): string {
  if (isOwn(client)) return ownColor();
  // An empty colour falls through as well. Places beyond the palette wrap: with six colours, place
  // 7 takes the one at index 1.
  return client.color || CLIENT_COLORS[place % CLIENT_COLORS.length] || "";
}

function menuOf(clients: readonly RoomClient[]): HTMLElement {
  const colors = clients.map(colorOf);
  const tag = element("span", { class: "client-selected" });
  const summary = element(
    "button",
    { type: "button", class: "client-summary", "aria-haspopup": "true", "aria-controls": "client-panel" },
    element("span", { class: "client-dots" }, ...colors.slice(0, DOTS).map(clientDot)),
    element("span", { class: "client-count" }, String(clients.length)),
    tag,
  );
  const showSelected = () => {
    // Counts within this list, so a selected name that is absent from it adds nothing.
    const count = clients.filter(({ name }) => selectedClients.has(name)).length;
    tag.textContent = count > 0 ? `· ${count} sel` : "";
    summary.title =
      clients.length === 1
        ? `1 client connected: ${clients[0]?.name}`
        : `${clients.length} clients connected — click to show${count > 0 ? ` (${count} selected for targeted cues)` : ""}`;
    summary.setAttribute("aria-label", summary.title);
  };
  showSelected();
  const chips = clients.map((client, place) =>
    chipOf(client, { color: colors[place] ?? "", isOwn: isOwn(client), onSelected: showSelected }),
  );
  const panel = element("div", { id: "client-panel", class: "velmora-menu dark-panel" }, ...chips);
  const menu = element("div", { class: "velmora-dropdown" }, summary, panel);
  initVelmoraDropdown(menu);
  // Set to the menu's state rather than flipped, so the panel follows the menu.
  summary.addEventListener("click", () => panel.classList.toggle("open", menu.classList.contains("open")));
  panel.addEventListener("velmora:menu-close", () => panel.classList.remove("open"));
  return menu;
}

// Callers get a copy, and changing it leaves the selection as it is.
publish({ getSelectedClients: () => [...selectedClients] });
