import { publishState } from "../../core/pageGlobals.ts";
import type { Scope } from "../../core/scope.ts";
import type { CueValue } from "../../parser/ast.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import type { Outline } from "../buffers/outline.ts";
import { soundColorOf } from "../nextSoundColor.ts";
import { soundStateOf } from "../soundState.ts";
import { pointsOf } from "./contour.ts";
import { drawLabel, type Label } from "./label.ts";
import { getPeaks } from "./peaks.ts";
import { Pictures } from "./pictures.ts";
import { type Box, layPlate, type Plate } from "./plate.ts";
import { takeClicks } from "./takeClicks.ts";
import { displayTarget } from "./target.ts";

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
  readonly outline: Outline;
  readonly color?: string;
  /** A preview shows what there is to be heard, and makes room for layers of what sounds. */
  readonly isPreview?: boolean;
}

interface DrawnLayer {
  readonly color: string;
  readonly isPreview: boolean;
  readonly outline: Outline;
  readonly upper: SVGPolylineElement;
  readonly lower: SVGPolylineElement;
}

/** With more buckets than this, a contour shows nothing more. */
const MOST_BUCKETS = 2000;
const SIDES = ["x", "y", "width", "height"] as const;
/** Name of the layer of a waveform's own sound. */
const FILE = "";
const PREVIEW_OPACITY = 0.75;
/** Units between the label and the contours, and the least that it leaves to them. */
const GAP = 6;
const LOWEST = 4;
/** Lower elements keep all their height for the contours. */
const LOWEST_WITH_HEADER = 40;
/** Share of the height that the contours leave free above and below them. */
const MARGIN = 0.08;

const waveforms = new Pictures<Waveform>();
let areDetailsShown = false;

/** Shows what a cue plays on its element, or on another one. Null when that is not there. */
export function renderWaveform(order: WaveformOrder): Waveform | null {
  const target = displayTarget(order.target, order.element);
  if (!target) {
    // Sounds can also be drawn on the waveform of another cue, whenever that comes.
    if (!findElementByUid(String(order.target))) console.warn("[waveform] Target not found:", order.target);
    return null;
  }
  const known = waveforms.on(order.uid, order.element, target);
  if (known) {
    if (order.label) known.setLabel(order.label);
    return known;
  }
  const waveform = new Waveform(order, target, scopeOf(order.element).child());
  waveforms.add(waveform);
  return waveform;
}

export const getWaveform = (uid: string): Waveform | null => waveforms.get(uid);

/** The contours of sounds, under what is said of them. */
export class Waveform {
  readonly uid: string;
  readonly element: Element;
  readonly target: SVGGraphicsElement;
  readonly scope: Scope;
  readonly plate: Plate;
  private readonly layers = new Map<string, DrawnLayer>();
  /** Taken before its file is there: those come in another order on each screen. */
  private readonly color: string;
  private label: Label;
  private isQuiet = false;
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
    style: "fill: transparent; stroke: #000; stroke-width: 1",
  });

  constructor({ uid, element, label }: WaveformOrder, target: SVGGraphicsElement, scope: Scope) {
    this.uid = uid;
    this.element = element;
    this.target = target;
    this.scope = scope;
    this.color = soundStateOf(target).color ?? soundColorOf(target);
    this.label = label ?? { header: "", details: "" };
    const audioObject = target.getAttribute("data-audio-object-id");
    const marks: Record<string, string> = audioObject === null ? {} : { "data-audio-object-id": audioObject };
    setAttributes(this.border, marks);
    const attributes = { class: "velmora-waveform", "data-uid": uid, ...marks };
    this.plate = layPlate(target, scope, attributes, (box, isQuiet) => {
      this.isQuiet = isQuiet;
      this.draw(box);
    });
    this.plate.group.append(this.texts, this.previews, this.contours, this.cursors, this.border);
  }

  setLabel(label: Partial<Label>): void {
    const { header } = this.label;
    this.label = { ...this.label, ...label };
    // Sounds that follow each other fast change it all the time: nothing is measured for that.
    if (this.box && (areDetailsShown || header !== this.label.header)) this.draw(this.box);
  }

  /** The sound that it is all about, in its own colour. */
  showFile(outline: Outline): void {
    const { color } = this;
    if (this.layers.get(FILE)?.outline !== outline)
      this.addPeakLayer(FILE, { outline, color, isPreview: true });
  }

  /** Adds the contour of a sound, or shows another sound in its place. */
  addPeakLayer(
    id: string,
    { outline, color = soundColorOf(this.target, id), isPreview = false }: PeakLayer,
  ): void {
    this.removePeakLayer(id);
    const style = `--color: ${color}; fill: none; stroke: ${color}; stroke-width: 0.8; stroke-linejoin: round`;
    const [upper, lower] = [svgElement("polyline", { style }), svgElement("polyline", { style })];
    const layer = { outline, color, isPreview, upper, lower };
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
    if (this.layers.size === 0 && !this.area) return;
    const details = areDetailsShown ? this.label.details : "";
    const header = this.isQuiet || box.height < LOWEST_WITH_HEADER ? "" : this.label.header;
    const { lines, height } = drawLabel({ header, details }, box);
    const band = height > 0 ? Math.min(height + GAP, Math.max(0, box.height - LOWEST)) : 0;
    this.texts.replaceChildren(...lines);
    this.box = box;
    setAttributes(this.border, { ...box });
    this.border.style.stroke = this.isQuiet ? "none" : "#000";
    takeClicks(this.element, this.plate.group, this.border);
    const room = box.height - band;
    // On the frame itself, the contour of a steady tone would not be seen.
    const area = { ...box, y: box.y + band + MARGIN * room, height: (1 - 2 * MARGIN) * room };
    const before = this.area;
    this.area = area;
    if (before && SIDES.every((side) => before[side] === area[side])) return;
    for (const layer of this.layers.values()) this.trace(layer, area);
  }

  private trace({ outline, upper, lower }: DrawnLayer, area: Box): void {
    const { maxPeaks, minPeaks } = getPeaks(outline, Math.min(Math.round(area.width), MOST_BUCKETS));
    upper.setAttribute("points", pointsOf(maxPeaks, area));
    lower.setAttribute("points", pointsOf(minPeaks, area));
  }
}

/** Shows or hides what is said of sounds beyond their headlines, on all waveforms. */
export function setAllWaveformLabelsVisible(isVisible: boolean): void {
  areDetailsShown = isVisible;
  document.getElementById("waveform-labels-toggle")?.classList.toggle("active", isVisible);
  for (const { plate } of waveforms) plate.redraw();
}

publishState<{ waveformLabelsVisible: boolean }>({
  waveformLabelsVisible: { get: () => areDetailsShown, set: setAllWaveformLabelsVisible },
});
