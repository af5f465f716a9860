import { parsePath, readNumber } from "../../control/paramBus.ts";
import { LINK_CALLS, parseCondition } from "../../parser/signalReferences.ts";
import type { Written } from "../../parser/writtenValue.ts";
import { findElementByUid, writtenUids } from "../../score/findElementByUid.ts";
import { likelyMeant } from "./likelyMeant.ts";
import { unquoted } from "./misfits.ts";
import type { Slip } from "./slip.ts";

/** Signals that nobody here sends, while a cue has nearly that name. Others may come from outside software or a script. */
export function misspeltSignals(value: Written): Slip[] {
  if (value.kind === "call") return LINK_CALLS.has(value.name) ? value.args.flatMap(misspeltSignals) : [];
  if (!("start" in value)) return [];
  const signal = parseCondition(unquoted(value.image))?.signal ?? "";
  const { uid = "" } = parsePath(signal) ?? {};
  if (!uid || readNumber(signal) !== undefined || findElementByUid(uid)) return [];
  // Who has a fader1 here may well have a fader2 outside.
  const plain = (name: string) => name.replaceAll(/\d/g, "");
  const meant = likelyMeant(
    uid,
    writtenUids().filter((name) => plain(name) !== plain(uid)),
  );
  return meant ? [{ text: `nothing here is called “${uid}”. Do you mean “${meant}”?`, at: value.start }] : [];
}
