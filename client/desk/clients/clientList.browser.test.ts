/*
 * Plays the room to the client panel: client lists come in as socket messages, and the tests look
 * at the identity, the storage, the chips and what the page sends back. Page, panel and button are
 * set up once for the whole file, so the tests share them. Before each test, the storage, the
 * choice and the client list are emptied, and Ada enters in red.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { identity, selectedClients } from "../../state/identity.ts";
import { initDropdowns } from "../../ui/dropdowns.ts";
import { wireActionButtons } from "../actions/actionButton.ts";
import { SESSION } from "../actions/session.ts";
import { initClientUI } from "./clientList.ts";
import { settleIdentity } from "./ownIdentity.ts";

/**
 * Collects the messages that the page sends; tests compare the whole list, so an unexpected
 * message fails them too.
 */
const told = openLineForTests();
const red = "#ff9999";
const blue = "#99c2ff";

// The button must be there before wiring: the audio master's row has no sign, so none would be
// made for it.
document.body.innerHTML = `<div id="client-list"></div><button id="audio-master-button"></button>`;
initDropdowns();
initClientUI();
wireActionButtons([SESSION.audioMaster]);
beforeEach(() => {
  localStorage.clear();
  selectedClients.clear();
  // An empty list, so that clients of the test before do not meet the new identity.
  hear();
  enter("Ada", red);
});

/**
 * Puts the identity into the storage first, because settleIdentity reads it there when the address
 * gives none.
 */
function enter(clientName: string, clientColor: string, address = ""): void {
  Object.assign(localStorage, { clientName, clientColor });
  settleIdentity(address);
}

/**
 * Takes the way of real messages, as JSON text, so reading them is tested as well.
 */
function hear(...clients: { name: string; color?: string }[]): void {
  handleSocketMessage(JSON.stringify({ type: "client_list", clients }));
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const own = () => [identity.localClientName, identity.localClientColor];
const kept = () => [localStorage["clientName"], localStorage["clientColor"]];
/**
 * Counts a panel that does not exist as closed.
 */
const isOpen = () => find("#client-panel")?.matches(".open") ?? false;

test("a page is who its address says, for itself alone, else who it was, else a guest", () => {
  // The name loses its spaces and the bare hex digits gain their "#", while the storage still
  // holds Ada and red.
  settleIdentity("?role=%20Oboe%20&color=00FF00");
  expect([...own(), ...kept()]).toEqual(["Oboe", "#00FF00", "Ada", red]);
  // An empty role counts as none, so the stored name returns; the colour is still taken from the
  // address, and a colour word stays as it is.
  settleIdentity("?role=&color=teal");
  expect([...own(), ...kept()]).toEqual(["Ada", "teal", "Ada", red]);
  localStorage.clear();
  settleIdentity("");
  // With neither address nor storage, a guest name is made up and, unlike one from the address,
  // stored.
  expect(own()).toEqual([expect.stringMatching(/^guest-[0-9a-z]{4}$/), red]);
  expect(kept()).toEqual(own());
});

// The order in the list decides who yields. In the second case Ben comes first, and his capitals
// make no difference: #FF9999 equals #ff9999, so Ada moves on to blue.
test.each([
  [
    "the first stays",
    [
      { name: "Ada", color: red },
      { name: "Ben", color: red },
    ],
    red,
  ],
  [
    "the later one yields",
    [
      { name: "Ben", color: "#FF9999" },
      { name: "Ada", color: red },
    ],
    blue,
  ],
  ["a list that does not know this name yet says nothing of it", [{ name: "guest-1", color: red }], red],
])("of two equal colours, %s", (_, clients, expected) => {
  hear(...clients);
  expect([identity.localClientColor, localStorage["clientColor"]]).toEqual([expected, expected]);
  // Yielding must also be told to the room, with the unchanged name beside the new colour; keeping
  // the colour sends nothing.
  const yielded = { type: "update_client_name", name: "Ada", color: expected };
  expect(told).toEqual(expected === red ? [] : [yielded]);
});

test("a colour that the address has given yields to nobody", () => {
  // The stored colour is blue and stays so: the red of the address is neither given up to Ben nor
  // written to the storage.
  enter("Ada", blue, "?color=ff9999");
  hear({ name: "Ben", color: red }, { name: "Ada", color: red });
  expect([own()[1], kept()[1], told]).toEqual([red, blue, []]);
});

test("the panel stays open while nothing changes, and chooses whom sounds are for", () => {
  // Ben comes without a colour and with a tag in his name, which has to appear as letters.
  const everybody = [{ name: "Ada", color: red }, { name: "<b>Ben" }, { name: "Cleo", color: blue }];
  hear(...everybody);
  find(".client-summary")!.click();
  const chips = [...document.querySelectorAll<HTMLElement>(".client-chip")];
  // "Adayou" is the name and the tag "you" of one's own chip, joined by textContent.
  expect(chips.map(({ textContent }) => textContent)).toEqual(["Adayou", "<b>Ben", "Cleo"]);
  chips[1]!.click();
  chips[2]!.click();
  // The same list again must not close the panel or lose the two choices.
  hear(...everybody);
  expect([isOpen(), find(".client-summary")!.textContent]).toEqual([true, "3· 2 sel"]);
  // Without Cleo the list differs, so the panel closes and one chosen client is counted. Her name
  // stays in the set all the same, ready for her return.
  hear(...everybody.slice(0, 2));
  expect([isOpen(), find(".client-summary")!.textContent]).toEqual([false, "2· 1 sel"]);
  expect([...selectedClients]).toEqual(["<b>Ben", "Cleo"]);
  find(".client-summary")!.click();
  find("#client-list")!.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  expect(isOpen()).toBe(false);
});

test("a device that is alone is the audio master; two windows of one performer are not", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const isMaster = () => find("#audio-master-button")!.matches(".active");
  hear({ name: "Ada" });
  expect(isMaster()).toBe(true);
  // Two entries under one name are two windows: they share a chip, yet neither may take itself for
  // the only device.
  hear({ name: "Ada" }, { name: "Ada" });
  expect([isMaster(), document.querySelectorAll(".client-chip").length]).toEqual([false, 1]);
});

test("a double click on one's own chip opens the dialog that renames; without a name, the colour alone changes", () => {
  // Quotes and a tag in a saved name would upset a dialog that put it into markup unescaped.
  identity.savedClientNames = ["Oboe", `"Flute" <i>`];
  hear({ name: "Ada", color: red });
  const save = (name: string, color: string) => {
    // Both clicks follow at once, well within the time for a double click.
    for (let click = 0; click < 2; click++) find(".client-chip")!.click();
    const field = find("#client-name-input") as HTMLInputElement;
    expect(document.activeElement).toBe(field);
    field.value = name;
    find(`#client-color-grid [data-color="${color}"]`)!.click();
    find("#client-edit-save")!.click();
    expect(find("#client-edit-modal")).toBeNull();
  };
  // Spaces alone count as no name: Ada stays, and the new colour is stored.
  save("  ", "#99e699");
  expect([own(), kept(), told]).toEqual([["Ada", "#99e699"], ["Ada", "#99e699"], []]);
  save(" Oboe ", blue);
  expect([own(), kept()]).toEqual([
    ["Oboe", blue],
    ["Oboe", blue],
  ]);
  expect(told).toEqual([{ type: "update_client_name", name: "Oboe", color: blue }]);
});
