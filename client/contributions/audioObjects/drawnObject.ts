import { nextSoundColor } from "../../sound/nextSoundColor.ts";
import { soundStateOf } from "../../sound/soundState.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { inHandyUnits } from "../handyUnit.ts";
import type { AudioObject } from "./audioObjects.ts";
import { drawExtent } from "./drawExtent.ts";
import { drawGain, gainStrip } from "./gainStrip.ts";
import {
  displayModeOf,
  gainOf,
  hasLine,
  hoverTextOf,
  mostGainOf,
  nameOf,
  type Size,
  sizeOf,
  synthColorOf,
} from "./objectShape.ts";
import { playersColor } from "./playersColor.ts";

/**
 * One audio object in the score's drawing. Inside, places count from its upper left corner, in handy units. The sound
 * room draws its pictures right over the body, under the trimmings.
 */
export interface DrawnObject {
  readonly holder: SVGGElement;
  /** Carries the cue. */
  readonly body: SVGRectElement;
  /** What is drawn anew with each change. */
  readonly trimmings: SVGGElement;
  readonly fileColor: string;
}

export type Edge = "right" | "bottom" | "top";

const EDGES: readonly Edge[] = ["right", "bottom", "top"];
const EDGE_SIZE = 8;
const FONT_SIZE = 12;
const LABEL_INDENT = 4;

export function makeObject(id: string): DrawnObject {
  const body = svgElement("rect", { class: "vlm-audio-body", "data-audio-object-id": id });
  const trimmings = svgElement("g");
  const holder = svgElement(
    "g",
    { class: "vlm-audio-object", "data-audio-object-id": id },
    // For fingers, which need room beside what they take hold of.
    ...EDGES.map((edge) =>
      svgElement("rect", { class: "vlm-audio-edge vlm-audio-edge--wide", "data-edge": edge }),
    ),
    body,
    trimmings,
  );
  return { holder, body, trimmings, fileColor: nextSoundColor() };
}

/** Gives it the look and the place that its performer has chosen. */
export function dressObject(drawn: DrawnObject, object: AudioObject): void {
  const { holder, body, trimmings } = drawn;
  const { trigger } = object;
  const mode = displayModeOf(object);
  const color = synthColorOf(object) ?? drawn.fileColor;
  const size = sizeOf(object);
  soundStateOf(body).color = color;
  holder.style.setProperty("--color", color);
  Object.assign(holder.dataset, {
    mode,
    type: trigger.type ?? "audio",
    extent: hasLine(object) ? "line" : "box",
  });
  placeObject(drawn, object.placement);
  const title = svgElement("title");
  title.textContent = hoverTextOf(object);
  body.replaceChildren(title);
  showPlayers(drawn, object);

  // What the playhead plays without a waveform has a box of the sound room, which names it.
  const isNamed = mode === "handle" && !trigger.playheadTrigger;
  const hasGain = trigger.playback?.gainFader !== false && !isNamed;
  trimmings.replaceChildren(
    ...(hasLine(object) ? [drawExtent(object)] : []),
    ...(isNamed ? [drawName(object, size)] : []),
    ...(hasGain ? [gainStrip()] : []),
    ...EDGES.map((edge) => svgElement("rect", { class: "vlm-audio-edge", "data-edge": edge })),
  );
  resizeObject(drawn, size);
  if (hasGain) drawGain(holder, gainOf(object) / mostGainOf(object));
}

export function placeObject(
  { holder }: DrawnObject,
  { x = 0, y = 0 }: Partial<AudioObject["placement"]>,
): void {
  setAttributes(holder, { transform: `translate(${inHandyUnits(x)}, ${inHandyUnits(y)})` });
}

/** While a hand stretches it, only its outline follows. */
export function resizeObject({ holder, body }: DrawnObject, size: Size): void {
  const [width, height] = [inHandyUnits(size.width), inHandyUnits(size.height)];
  setAttributes(body, { width, height });
  const edges = {
    right: { x: width - EDGE_SIZE, y: 0, width: EDGE_SIZE, height },
    bottom: { x: 0, y: height - EDGE_SIZE, width, height: EDGE_SIZE },
    top: { x: 0, y: 0, width, height: EDGE_SIZE },
  };
  for (const edge of EDGES)
    for (const part of holder.querySelectorAll(`[data-edge="${edge}"]`)) setAttributes(part, edges[edge]);
}

/** Lays the mixed colours of those who play an object behind it. */
export function showPlayers({ body }: DrawnObject, object: AudioObject): void {
  const { playbackClients = [] } = object;
  const hasGround = displayModeOf(object).startsWith("waveform") || !hasLine(object);
  const color = hasGround && displayModeOf(object) !== "hidden" ? playersColor(playbackClients) : "";
  body.style.setProperty("--players", color);
  if (color) body.dataset["playbackBackground"] = color;
  else delete body.dataset["playbackBackground"];
  if (playbackClients.length > 0) body.dataset["playbackClients"] = JSON.stringify(playbackClients);
  else delete body.dataset["playbackClients"];
}

function drawName(object: AudioObject, { height }: Size): SVGTextElement {
  const fontSize = object.waveform?.fontSize || FONT_SIZE;
  // A line goes through the middle.
  const below = hasLine(object) ? -LABEL_INDENT : fontSize / 3;
  const text = svgElement("text", {
    class: "vlm-audio-name",
    x: LABEL_INDENT,
    y: inHandyUnits(height) / 2 + below,
  });
  text.style.fontSize = `${fontSize}px`;
  text.textContent = nameOf(object);
  return text;
}
