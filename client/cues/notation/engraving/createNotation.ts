/*
 * Turns pitches and options into an SVG group. Each stave is first read into notes, then all are
 * engraved together into plain descriptions of ink with computed positions, and only then does
 * each piece of ink become an element. Noteheads take a path of their own, because they become
 * groups with data attributes by which a note can be found and touched. A lone stave is drawn
 * straight into the group, while those of a system each get a part moved down to their place.
 */
import type { PlacedNote } from "./engraveStave.ts";
import { engraveSystem, type PlacedStave, type SystemOptions } from "./engraveSystem.ts";
import { GLYPHS, UNITS_PER_SPACE } from "./glyphs.ts";
import { boxOf, type Ink } from "./ink.ts";
import { readStave, type StaveOptions } from "./stave.ts";

export interface NotationOptions extends StaveOptions, SystemOptions {
  readonly color?: string;
}

export interface NotationSystemOptions extends NotationOptions {
  readonly staves: readonly (StaveOptions & { readonly pitches: readonly string[] })[];
}

/** Draws one stave. The left end of its top line is the group's origin. */
export function createNotation(pitches: readonly string[], options: NotationOptions = {}): SVGGElement {
  // The only stave has its top at 0, so its ink needs no translation.
  const { staves, ink } = engraveSystem([readStave(pitches, options)], options);
  const group = inkGroup(options.color);
  group.append(...staves.flatMap(drawStave), ...ink.map(drawInk));
  return group;
}

/** Draws staves that share their columns. What a stave does not say for itself, the system says. */
export function createNotationSystem(options: NotationSystemOptions): SVGGElement {
  const { columns, staves, ink } = engraveSystem(
    options.staves.map((stave) => readStave(stave.pitches, { ...options, ...stave })),
    options,
  );
  const group = inkGroup(options.color);
  group.setAttribute("data-first-note", String(round(columns.firstNote)));
  group.setAttribute("data-end", String(round(columns.end)));
  group.append(
    ...staves.map((stave, i) => {
      // Ink of a stave counts y from its own top line, so the whole part is moved down. Ink of the
      // system already has absolute heights and stays outside the parts.
      const part = svg("g", {
        class: "velmora-notation-stave",
        "data-stave-index": i,
        "data-top": round(stave.top),
        transform: `translate(0 ${stave.top})`,
      });
      part.append(...drawStave(stave));
      return part;
    }),
    ...ink.map(drawInk),
  );
  return group;
}

function inkGroup(color = "#000"): SVGGElement {
  // Stroke width 0 leaves glyphs and text merely filled; lines and frames set a width of their
  // own, and would be invisible without it.
  return svg("g", { fill: color, stroke: color, "stroke-width": 0 });
}

function drawStave({ ink, notes, space, top }: PlacedStave): SVGElement[] {
  // Notes come last, so they lie above the staff lines and marks and get the pointer first.
  return [...ink.map(drawInk), ...notes.map((note, i) => drawNote(note, i, space, top))];
}

/** The head alone, so that its box tells where the note is; a clear area above and below helps fingers. */
function drawNote({ head, x, y, half }: PlacedNote, index: number, space: number, top: number): SVGElement {
  const note = svg("g", {
    class: "notation-note",
    "data-note-index": index,
    "data-cx": round(x),
    "data-cy": round(y + top),
  });
  // The touch area has neither fill nor stroke, and by default such a shape gets no pointer
  // events.
  note.style.pointerEvents = "all";
  // Exactly as wide as the head, so it adds height for fingers without shifting the middle of the
  // note's box.
  const touch = {
    x: x - half,
    y: y - space,
    width: 2 * half,
    height: 2 * space,
    fill: "none",
    stroke: "none",
  };
  note.append(svg("rect", touch), drawInk(head));
  return note;
}

function drawInk(ink: Ink): SVGElement {
  switch (ink.kind) {
    case "glyph": {
      const scale = ink.space / UNITS_PER_SPACE;
      // SVG applies the transforms from right to left: the glyph is scaled, then turned about its
      // origin, then moved. The stretch therefore acts along the glyph's own vertical axis, before
      // the turn.
      const turn = ink.angle ? `rotate(${round(ink.angle)}) ` : "";
      const size = `scale(${scale} ${scale * (ink.stretch ?? 1)})`;
      return svg("path", {
        d: GLYPHS[ink.name].path,
        transform: `translate(${round(ink.x)} ${round(ink.y)}) ${turn}${size}`,
      });
    }
    case "line": {
      const [[x1, y1], [x2, y2]] = [ink.from, ink.to];
      // Gaps are 0.6 of a dash: a dash of 10 gives "10 6".
      return svg("line", {
        x1: round(x1),
        y1: round(y1),
        x2: round(x2),
        y2: round(y2),
        "stroke-width": round(ink.width),
        ...(ink.dash ? { "stroke-dasharray": `${ink.dash} ${ink.dash * 0.6}` } : {}),
      });
    }
    case "text": {
      const text = svg("text", {
        x: round(ink.x),
        y: round(ink.y),
        "font-size": ink.size,
        "text-anchor": "middle",
        "font-family": ink.italic ? "serif" : "sans-serif",
        "font-style": ink.italic ? "italic" : "normal",
      });
      text.textContent = ink.text;
      return text;
    }
    case "frame": {
      const { left, top, right, bottom } = boxOf(ink);
      const [width, height] = [right - left, bottom - top];
      const outline = { fill: "none", rx: ink.radius, "stroke-width": ink.width };
      return svg("rect", {
        x: round(left),
        y: round(top),
        width: round(width),
        height: round(height),
        ...outline,
      });
    }
  }
}

function svg<K extends keyof SVGElementTagNameMap>(
  name: K,
  attributes: Readonly<Record<string, string | number>>,
): SVGElementTagNameMap[K] {
  // Elements made without the SVG namespace would not be drawn.
  const element = document.createElementNS("http://www.w3.org/2000/svg", name);
  // An undefined value would be written out as text, so optional attributes have to be left out by
  // the caller.
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
  return element;
}

function round(value: number): number {
  return Math.round(value * 1000) / 1000;
}
