import { publishState } from "../../core/pageGlobals.ts";
import type { Scope } from "../../core/scope.ts";
import type { CueValue } from "../../parser/ast.ts";
import { elementNear } from "../../score/elementNear.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { bindAudioCueGestures } from "../audioCueGestures.ts";
import { soundStateOf } from "../soundState.ts";
import { pointsOf } from "./contour.ts";
import { drawLabel, type Label } from "./label.ts";
import { nextLayerColor } from "./layerColors.ts";
import { getPeaks } from "./peaks.ts";
import { type Box, layPlate, type Plate, redrawOn } from "./plate.ts";

export interface WaveformOrder {
  /** Voices find it by this name, with `waveform:`. Several elements may show sounds of one name, each its own. */
  readonly uid: string;
  /** What carries the cue; the picture goes with its cues. A click on the picture is one on the cue. */
  readonly element: Element;
  /** Where it is drawn, as cues write it: "self" for the element, or the id of another one. */
  readonly target?: CueValue | undefined;
  readonly label?: Label | undefined;
}

export interface PeakLayer {
  readonly buffer: AudioBuffer;
  readonly color?: string;
  /** A preview shows what there is to be heard, and makes room for layers of what sounds. */
  readonly isPreview?: boolean;
}

interface DrawnLayer {
  readonly color: string;
  readonly isPreview: boolean;
  buffer: AudioBuffer;
  readonly upper: SVGPolylineElement;
  readonly lower: SVGPolylineElement;
}

/** More say nothing more. */
const MOST_BUCKETS = 2000;
/** Name of the layer of a waveform's own sound. */
const FILE = "";
const PREVIEW_OPACITY = 0.75;
/** Units between the label and the contours, and the least that it leaves to them. */
const GAP = 6;
const LOWEST = 4;

const waveforms = new Map<string, Set<Waveform>>();
let areDetailsShown = false;

/** Shows what a cue plays on its element, or on another one. Null when that is not there. */
export function renderWaveform(order: WaveformOrder): Waveform | null {
  const target = resolveTarget(order.target, order.element);
  if (!target) {
    // Sounds can also be drawn on the waveform of another cue, whenever that comes.
    if (!findElementByUid(String(order.target))) console.warn("[waveform] Target not found:", order.target);
    return null;
  }
  const known = getWaveform(order.uid, target);
  if (known?.element === order.element) {
    if (order.label) known.setLabel(order.label);
    return known;
  }
  const scope = scopeOf(order.element).child();
  const waveform = new Waveform(order, target, scope);
  const namesakes = waveforms.get(order.uid) ?? new Set();
  waveforms.set(order.uid, namesakes.add(waveform));
  scope.add(() => {
    namesakes.delete(waveform);
    if (namesakes.size === 0) waveforms.delete(order.uid);
  });
  return waveform;
}

/** The waveform of that name: the one on or of the element, when several have it. */
export function getWaveform(uid: string, on?: Element | null): Waveform | null {
  const namesakes = [...(waveforms.get(uid) ?? [])];
  return (
    namesakes.find(({ target, element }) => target === on || element === on) ??
    (on ? null : namesakes[0]) ??
    null
  );
}

export function destroyWaveform(uid: string): void {
  for (const { scope } of [...(waveforms.get(uid) ?? [])]) scope.dispose();
}

/** What the `waveform:` of a cue means. */
export function resolveTarget(
  target: CueValue | undefined,
  element: Element | null,
): SVGGraphicsElement | null {
  const found = (target ?? "self") === "self" ? element : elementNear(element, String(target));
  return found instanceof SVGGraphicsElement && found.parentNode ? found : null;
}

/** The contours of sounds, under what is said of them. */
export class Waveform {
  readonly uid: string;
  readonly element: Element;
  readonly target: SVGGraphicsElement;
  readonly scope: Scope;
  readonly plate: Plate;
  private readonly layers = new Map<string, DrawnLayer>();
  private label: Label;
  /** What the contours have of the element. */
  private area: Box | null = null;
  /** All that it covers; null before it is drawn. */
  box: Box | null = null;

  private readonly texts = svgElement("g");
  private readonly previews = svgElement("g", { opacity: PREVIEW_OPACITY });
  private readonly contours = svgElement("g");
  /** Lines that run with what is heard. */
  readonly cursors = svgElement("g");
  /** Takes the clicks, also where the element itself is not painted. */
  private readonly border = svgElement("rect", {
    style: "fill: transparent; stroke: #000; stroke-width: 1; cursor: pointer",
  });
  private isBound = false;

  constructor({ uid, element, label }: WaveformOrder, target: SVGGraphicsElement, scope: Scope) {
    this.uid = uid;
    this.element = element;
    this.target = target;
    this.scope = scope;
    this.label = label ?? { header: "", details: "" };
    const audioObject = target.getAttribute("data-audio-object-id");
    const marks: Record<string, string> = audioObject === null ? {} : { "data-audio-object-id": audioObject };
    setAttributes(this.border, marks);
    const attributes = { class: "velmora-waveform", "data-uid": uid, ...marks };
    this.plate = layPlate(target, scope, attributes, (box) => this.draw(box));
    this.plate.group.append(this.texts, this.previews, this.contours, this.cursors, this.border);
  }

  setLabel(label: Partial<Label>): void {
    const { header } = this.label;
    this.label = { ...this.label, ...label };
    if (areDetailsShown || header !== this.label.header) this.plate.redraw();
  }

  /** The sound that it is all about, in its own colour. */
  showFile(buffer: AudioBuffer): void {
    const known = this.layers.get(FILE);
    const color = known?.color ?? soundStateOf(this.target).color ?? nextLayerColor();
    if (known?.buffer !== buffer) this.addPeakLayer(FILE, { buffer, color, isPreview: true });
  }

  /** Adds the contour of a sound, or shows another sound in its place. */
  addPeakLayer(id: string, { buffer, color = nextLayerColor(), isPreview = false }: PeakLayer): void {
    this.removePeakLayer(id);
    const style = `fill: none; stroke: ${color}; stroke-width: 0.8; stroke-linejoin: round`;
    const [upper, lower] = [svgElement("polyline", { style }), svgElement("polyline", { style })];
    const layer = { buffer, color, isPreview, upper, lower };
    this.layers.set(id, layer);
    (isPreview ? this.previews : this.contours).append(upper, lower);
    this.choosePreviews();
    // The first sight of it is that of its first sound.
    if (this.area) this.trace(layer, this.area);
    else this.plate.redraw();
  }

  removePeakLayer(id: string): void {
    const layer = this.layers.get(id);
    layer?.upper.remove();
    layer?.lower.remove();
    this.layers.delete(id);
    this.choosePreviews();
  }

  private choosePreviews(): void {
    this.previews.style.display = this.contours.childElementCount > 0 ? "none" : "";
  }

  private draw(box: Box): void {
    if (this.layers.size === 0) return;
    const label = areDetailsShown ? this.label : { ...this.label, details: "" };
    const { lines, height } = drawLabel(label, box);
    const band = height > 0 ? Math.min(height + GAP, Math.max(0, box.height - LOWEST)) : 0;
    this.texts.replaceChildren(...lines);
    this.box = box;
    setAttributes(this.border, { ...box });
    this.takeClicks();
    this.area = { ...box, y: box.y + band, height: box.height - band };
    for (const layer of this.layers.values()) this.trace(layer, this.area);
  }

  /** Only if its cue does: others leave them to what lies below. */
  private takeClicks(): void {
    const isClicked =
      soundStateOf(this.element).clicked !== null || this.border.hasAttribute("data-audio-object-id");
    this.border.style.pointerEvents = isClicked ? "all" : "none";
    if (!isClicked || this.isBound) return;
    this.isBound = true;
    bindAudioCueGestures(this.element, this.plate.group);
  }

  private trace({ buffer, upper, lower }: DrawnLayer, area: Box): void {
    const { maxPeaks, minPeaks } = getPeaks(buffer, Math.min(Math.round(area.width), MOST_BUCKETS));
    upper.setAttribute("points", pointsOf(maxPeaks, area));
    lower.setAttribute("points", pointsOf(minPeaks, area));
  }
}

/** Shows or hides what is said of sounds beyond their headlines, on all waveforms. */
export function setAllWaveformLabelsVisible(isVisible: boolean): void {
  areDetailsShown = isVisible;
  document.getElementById("waveform-labels-toggle")?.classList.toggle("active", isVisible);
  for (const namesakes of waveforms.values()) for (const { target } of namesakes) redrawOn(target);
}

publishState<{ waveformLabelsVisible: boolean }>({
  waveformLabelsVisible: { get: () => areDetailsShown, set: setAllWaveformLabelsVisible },
});
