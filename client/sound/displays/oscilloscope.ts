import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import type { CueValue } from "../../parser/ast.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { transport } from "../../state/transport.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { showOnHover } from "./hoverText.ts";
import { drawLabel, type LabelText } from "./label.ts";
import { Pictures } from "./pictures.ts";
import { type Box, layPlate, type Plate } from "./plate.ts";
import { DASH_PERIOD, findScopeExtent, type ScopeExtent } from "./scopeExtent.ts";
import { takeClicks } from "./takeClicks.ts";
import { displayTarget } from "./target.ts";
import { staticWavePoints, tracePoints } from "./trace.ts";

export interface ScopeOrder extends ScopeLook {
  /** Of the voice that it shows. */
  readonly uid: string;
  /** What carries the cue; the picture goes with its cues. */
  readonly element: Element;
  /** Where it is drawn, as cues write it: "self" for the element, or the id of another one. */
  readonly target?: CueValue | undefined;
  /** Null when something else shows how far its sound reaches. */
  readonly extent?: null | undefined;
}

export interface ScopeLook {
  /** What is set of the synth. It stands above the trace, or under the pointer where there is no room. */
  readonly label?: LabelText | undefined;
  /** The wave to be seen while nothing sounds. */
  readonly wave?: string | undefined;
  readonly color?: string | undefined;
  readonly backgroundColor?: string | undefined;
}

const DEFAULT_COLOR = "#0ac";
/** Units for two lines of text, and a gap below them. */
const BAND = 32.8;
/** Lower elements keep all their height for the trace. */
const LOWEST_WITH_LABEL = 1.8 * BAND;
const MOST_LINES = 2;
/** Units that the line at the left edge rises above the element. */
const OVERHANG = 10;
/** Units that the dashes move in a second. */
const DASH_SPEED = 30;

export const scopes = new Pictures<Oscilloscope>();

/** Shows the waves of a synth on its element, or on another one. Null when that is not there. */
export function renderScope(order: ScopeOrder): Oscilloscope | null {
  const target = displayTarget(order.target, order.element);
  if (!target) {
    console.warn("[scope] Target not found:", order.target);
    return null;
  }
  const known = scopes.on(order.uid, order.element, target);
  if (known) {
    known.setLook(order);
    return known;
  }
  const oscilloscope = new Oscilloscope(order, target, scopeOf(order.element).child());
  scopes.add(oscilloscope);
  return oscilloscope;
}

/** The trace of what a synth sounds like now. */
export class Oscilloscope {
  readonly uid: string;
  readonly element: Element;
  readonly target: SVGGraphicsElement;
  readonly scope: Scope;
  private readonly plate: Plate;
  private readonly extent: ScopeExtent | null;
  /** It lies over another one, whose label and frame are enough. */
  private readonly isLayer: boolean;
  private look: ScopeLook = {};
  private isQuiet = false;
  private host: Box | null = null;
  /** What the trace has of the element. */
  private box: Box | null = null;
  /** While it shows what sounds. */
  private running: Scope | null = null;
  /** How far the dashes have come. */
  private dashes = 0;

  private readonly texts = svgElement("g");
  private readonly border = svgElement("rect", { style: "stroke-width: 1" });
  private readonly centre = svgElement("line", {
    style: "stroke: #000; stroke-width: 0.3; opacity: 0.15; stroke-dasharray: 4, 4",
  });
  private readonly trace = svgElement("polyline", { style: "stroke-width: 1; stroke-linejoin: round" });
  private readonly edge = svgElement("line", { style: "stroke-width: 1; opacity: 0.5" });
  /** Under the pointer, it tells what there was no room for. */
  private readonly title = svgElement("rect", { style: "fill: transparent; cursor: default" });

  constructor({ uid, element, extent, ...look }: ScopeOrder, target: SVGGraphicsElement, scope: Scope) {
    this.uid = uid;
    this.element = element;
    this.target = target;
    this.scope = scope;
    this.isLayer = [...scopes].some((other) => other.target === target);
    const audioObject = target.getAttribute("data-audio-object-id");
    this.plate = layPlate(
      target,
      scope,
      {
        class: "velmora-scope",
        "data-uid": uid,
        ...(target.id && { "data-scope-target": target.id }),
        ...(audioObject !== null && { "data-audio-object-id": audioObject }),
      },
      (box, isQuiet) => {
        this.isQuiet = isQuiet;
        this.draw(box);
      },
    );
    const { group } = this.plate;
    group.append(this.texts, this.border, this.centre, this.trace, this.edge, this.title);
    // An audio object shows its extent itself.
    const hasExtent = extent !== null && audioObject === null;
    this.extent = hasExtent ? findScopeExtent(target, look.color ?? DEFAULT_COLOR) : null;
    scope.add(() => this.extent?.remove());
    showOnHover(this.title, scope, () => this.look.label ?? "");
    this.setLook(look);
  }

  /** Changes what is given, and leaves the rest. */
  setLook(look: ScopeLook): void {
    const given = Object.entries(look).filter(([, value]) => value !== undefined);
    this.look = { ...this.look, ...Object.fromEntries(given) };
    const { color = DEFAULT_COLOR, backgroundColor = "" } = this.look;
    this.trace.style.stroke = color;
    this.trace.style.setProperty("--color", color);
    this.edge.style.stroke = color;
    this.border.style.fill = (!this.isLayer && backgroundColor) || "none";
    if (this.host) this.draw(this.host);
  }

  /** Shows what the analyser hears, until it is stopped or another one comes. */
  start(analyser: AnalyserNode): void {
    this.running?.dispose();
    const running = this.scope.child();
    this.running = running;
    const samples = new Float32Array(analyser.fftSize);
    const direction = transport.speedMultiplier < 0 ? -1 : 1;
    // Nobody draws what has scrolled away.
    let isSeen = true;
    const sight = new IntersectionObserver((entries) => {
      isSeen = entries.at(-1)?.isIntersecting ?? true;
    });
    sight.observe(this.border);
    running.add(() => sight.disconnect());
    running.add(
      watchLayout(({ dt }) => {
        const { box } = this;
        if (!box || !isSeen) return undefined;
        analyser.getFloatTimeDomainData(samples);
        const points = tracePoints(samples, box);
        this.dashes = (this.dashes - direction * DASH_SPEED * dt) % DASH_PERIOD;
        return () => {
          this.trace.setAttribute("points", points);
          this.extent?.setOffset(this.dashes);
        };
      }),
    );
  }

  stop(): void {
    this.running?.dispose();
    this.running = null;
    this.extent?.setOffset(0);
    this.rest();
  }

  private draw(host: Box): void {
    const { label = "" } = this.look;
    this.border.style.stroke = this.isLayer || this.isQuiet ? "none" : "#000";
    const band = label.length > 0 && !this.isQuiet && host.height >= LOWEST_WITH_LABEL ? BAND : 0;
    const lines = band > 0 && !this.isLayer ? drawLabel({ header: "", details: label }, host).lines : [];
    const box = { ...host, y: host.y + band, height: host.height - band };
    const middle = box.y + box.height / 2;
    Object.assign(this, { host, box });
    this.texts.replaceChildren(...lines.slice(0, MOST_LINES));
    setAttributes(this.border, { ...box });
    setAttributes(this.title, { ...host, height: band || host.height });
    this.title.style.pointerEvents = label.length > 0 ? "all" : "none";
    this.edge.style.display = this.isQuiet ? "none" : "";
    setAttributes(this.centre, { x1: box.x, x2: box.x + box.width, y1: middle, y2: middle });
    setAttributes(this.edge, { x1: box.x, x2: box.x, y1: host.y - OVERHANG, y2: host.y + host.height });
    takeClicks(this.element, this.plate.group, this.border);
    if (!this.running) this.rest();
  }

  /** Nothing sounds: the last trace stays when there is no wave to be shown. */
  private rest(): void {
    const { wave } = this.look;
    if (this.box && wave !== undefined) this.trace.setAttribute("points", staticWavePoints(wave, this.box));
  }
}
