/*
 * Edits the port the server listens on and the destinations it sends to. The rows in the page are
 * themselves the state: showOscPorts builds them from the server's settings, the buttons add and
 * remove them, and apply reads them back, sends them and draws the answer. refreshRows has to run
 * after each change of the rows, as it sets what depends on their number and on `oscLocked`.
 */
import { reasonOf } from "../../core/askServer.ts";
import { element } from "../../ui/element.ts";
import { order } from "./askRoute.ts";
import { messageLine } from "./message.ts";
import type { OscSettings } from "./serverConfig.ts";

/**
 * Keyed by text, since a port field's value is looked up here as it stands.
 */
const KNOWN_PORTS = new Map([
  ["57120", "SuperCollider"],
  ["53280", "Surge XT"],
  ["57121", "Velmora's own input"],
]);
/**
 * The values of `source` that fix a setting. Any other value finds nothing here, which reads as
 * not fixed.
 */
const fixedBy = new Map([
  ["flag", "command line"],
  ["env", "environment"],
]);

const listenField = document.querySelector<HTMLInputElement>("#osc-in")!;
const rows = document.getElementById("osc-dests")!;
const addButton = document.querySelector<HTMLButtonElement>("#osc-add")!;
const applyButton = document.getElementById("osc-save")!;
const say = messageLine("osc-msg");

let canEdit = true;
/** The destinations may not be changed. */
let oscLocked = false;

export function wireOscPorts(): void {
  addButton.addEventListener("click", () => {
    const row = destinationRow({ host: "127.0.0.1", port: "" });
    rows.append(row);
    refreshRows();
    portField(row).focus();
  });
  applyButton.addEventListener("click", () =>
    apply().catch((error) => say(reasonOf(error, "could not apply"), "error")),
  );
}

/**
 * Without `mayEdit` the last known right stays, as when apply shows the server's answer. The right
 * is stored even when `osc` is missing, though nothing is redrawn then.
 */
export function showOscPorts(osc: OscSettings | undefined, mayEdit = canEdit): void {
  canEdit = mayEdit;
  if (!osc) return;
  const listenFixed = fixedBy.get(osc.source?.in);
  const destinationsFixed = fixedBy.get(osc.source?.out);
  oscLocked = !canEdit || destinationsFixed !== undefined;
  listenField.value = String(osc.in ?? "");
  listenField.disabled = !canEdit || listenFixed !== undefined;
  addButton.disabled = oscLocked;
  applyButton.parentElement!.classList.toggle("hidden", !canEdit);
  // An empty list still gets one row to type into; as long as its port is empty, apply leaves it
  // out.
  const destinations = osc.out?.length ? osc.out : [{ host: "127.0.0.1", port: "" }];
  rows.replaceChildren(...destinations.map(destinationRow));
  refreshRows();

  const fixed = [
    ...(listenFixed ? [`the listening port (${listenFixed})`] : []),
    ...(destinationsFixed ? [`the destinations (${destinationsFixed})`] : []),
  ];
  // One message at most is shown: a port taken by another program comes before the missing right
  // to edit, and that before settings fixed at startup.
  if (osc.isHeard === false)
    say(
      `⚠ Another program has port ${osc.in}, so Velmora hears nothing from outside until you close that program.`,
      "warning",
    );
  else if (!canEdit) say("🔒 Ports can only be changed on the computer running the server.", "warning");
  else if (fixed.length) say(`⚠ Set at startup, so fixed here: ${fixed.join(" and ")}.`, "warning");
  else say("");
}

async function apply(): Promise<void> {
  say("Applying…");
  const out = [...rows.children]
    .map((row) => ({ host: hostField(row).value.trim() || "127.0.0.1", port: portField(row).value }))
    .filter(({ port }) => port !== "");
  if (out.length === 0) return say("Add at least one destination", "error");
  const { osc, changed } = await order<{ osc: OscSettings; changed: string[] }>("/api/osc-config", {
    in: listenField.value,
    out,
  });
  // Drawn before the outcome is told, because showOscPorts writes to the same message line and
  // would wipe it.
  showOscPorts(osc);
  if (!osc || !changed?.length) return say("✓ Nothing to change", "success");
  const targets = osc.out.map(({ host, port }) => `${host}:${port}`).join(", ");
  say(`✓ listening on ${osc.in}, sending to ${targets}`, "success");
}

function destinationRow({ host, port }: { host: string; port: string | number }): HTMLElement {
  const hostInput = element("input", {
    class: "field osc-host",
    placeholder: "127.0.0.1",
    "aria-label": "Address",
    spellcheck: "false",
    autocomplete: "off",
  });
  hostInput.value = host;
  const portInput = element("input", {
    class: "field port",
    type: "number",
    min: "1",
    max: "65535",
    placeholder: "port",
    "aria-label": "Port",
  });
  portInput.value = String(port);
  portInput.addEventListener("input", refreshRows);
  const remove = element(
    "button",
    {
      class: "button osc-remove",
      type: "button",
      title: "Remove this destination",
      "aria-label": "Remove this destination",
    },
    "−",
  );
  const row = element(
    "div",
    { class: "row" },
    hostInput,
    portInput,
    remove,
    element("span", { class: "hint osc-note" }),
  );
  remove.addEventListener("click", () => {
    // One row has to stay; refreshRows disables its button for the same reason.
    if (rows.children.length < 2) return;
    row.remove();
    refreshRows();
  });
  return row;
}

/** What depends on the other fields: each port's known listener, and whether a row may go. */
function refreshRows(): void {
  for (const row of rows.children) {
    const known = KNOWN_PORTS.get(portField(row).value);
    row.querySelector(".osc-note")!.textContent = known ? `— ${known}` : "";
    // The row's one button is the one that removes it. Adding or removing a row can change this
    // for the others, so all are gone through.
    row.querySelector("button")!.disabled = oscLocked || rows.children.length < 2;
    hostField(row).disabled = oscLocked;
    portField(row).disabled = oscLocked;
  }
}

function hostField(row: Element): HTMLInputElement {
  return row.querySelector<HTMLInputElement>(".osc-host")!;
}

function portField(row: Element): HTMLInputElement {
  return row.querySelector<HTMLInputElement>(".port")!;
}
