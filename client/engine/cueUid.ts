import type { CueAst } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import type { ParameterOf } from "../parser/kinds/cueKinds.ts";

/** Uids of synths that have neither a name nor an id to take one from. */
const ownUids = new WeakMap<Element, string>();

/**
 * The name under which a cue runs and sounds: its `uid`, else what its kind takes instead. Empty for a cue that
 * nobody can name.
 */
export function cueUid(cue: CueAst, element: Element | null): string {
  return wordOf(cue, "uid") || defaultUid(cue, element);
}

function defaultUid(cue: CueAst, element: Element | null): string {
  switch (cue.type) {
    case "cueAudio":
      return wordOf(cue, "src");
    case "cueAudioPool":
      return `${wordOf(cue, "path")}-${wordOf(cue, "glob") || "all"}`;
    case "cueAudioImpulse":
      return `impulse-${wordOf(cue, "path")}`;
    case "cueMetronome":
      return "default";
    case "cueSynth":
      return synthUid(element);
    default:
      return "";
  }
}

function synthUid(element: Element | null): string {
  if (!element) return randomUid();
  const audioObject = element.getAttribute("data-audio-object-id");
  if (audioObject) return `trigger-synth-${audioObject}`;
  if (element.id) return `synth-${element.id.slice(0, 50).replace(/[^A-Za-z0-9]/g, "_")}`;
  const uid = ownUids.get(element) ?? randomUid();
  ownUids.set(element, uid);
  return uid;
}

function randomUid(): string {
  return `synth-auto-${Math.random().toString(36).slice(2, 10).padEnd(8, "0")}`;
}

function wordOf<Cue extends CueAst>(cue: Cue, name: ParameterOf<Cue["type"]>): string {
  const value = cueParameter(cue, name);
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}
