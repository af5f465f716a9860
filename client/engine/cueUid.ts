import { seedOf } from "../../common/seededRandom.ts";
import type { CueAst } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import type { ParameterOf } from "../parser/kinds/cueKinds.ts";
import { drawingOf, isOnScore } from "../score/worldCoords.ts";

/** Uids of synths that have neither a name nor an id to take one from. */
const ownUids = new WeakMap<Element, string>();

/** The name under which a cue runs and sounds: its `uid`, else what its kind takes instead. Empty where there is none. */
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
  if (!ownUids.has(element)) nameSynths(element);
  return ownUids.get(element)!;
}

/** Every screen gives the nameless shapes of a drawing the same names: by their cues, and their place among equals. */
function nameSynths(element: Element): void {
  const places = new Map<string, number>();
  const where = isOnScore(element) ? "score" : "page";
  const shapes = drawingOf(element)?.querySelectorAll("[data-velmora]:not([id])") ?? [];
  for (const shape of new Set([...shapes, element])) {
    const cues = shape.getAttribute("data-velmora") ?? "";
    const place = places.get(cues) ?? 0;
    places.set(cues, place + 1);
    if (!ownUids.has(shape))
      ownUids.set(shape, `synth-auto-${seedOf(`${where} ${cues} ${place}`).toString(36)}`);
  }
}

function randomUid(): string {
  return `synth-auto-${Math.random().toString(36).slice(2, 10).padEnd(8, "0")}`;
}

function wordOf<Cue extends CueAst>(cue: Cue, name: ParameterOf<Cue["type"]>): string {
  const value = cueParameter(cue, name);
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}
