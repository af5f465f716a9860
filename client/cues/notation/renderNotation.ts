/*
 * Turns a notation cue, or a system of staves, into a drawing beside its host element, with
 * noteheads that can be played. Both entry points settle the name and the OSC address once, then
 * hand `keepDrawn` a function that reads the saved edits anew at each drawing. `keepDrawn` puts
 * the result in place of the former one and stores `render` with it, so that the notation can be
 * drawn again with passing edits. The name ties it together: saved edits are found by it, and the
 * default address contains it.
 */
import { publish } from "../../core/pageGlobals.ts";
import { parseCueParams } from "../../engine/legacyCueText.ts";
import type { CueOf, ParamsOf } from "../../parser/ast.ts";
import { addDragCompanion, addDragHandle } from "../../score/dragging.ts";
import { drawingOptions, layer, readPitches } from "./cueOptions.ts";
import {
  createNotation,
  createNotationSystem,
  type NotationOptions,
  type NotationSystemOptions,
} from "./engraving/createNotation.ts";
import { hostCorner } from "./hostPlace.ts";
import { type DrawnNotation, RENDERED_CLASS, rememberNotation, removeNotation } from "./hosts.ts";
import { listenForClicks } from "./notePointer.ts";
import { type ArmedNote, armGliss, armNote, type NoteIdentity } from "./notes.ts";
import {
  editsOf,
  type NotationSavedEntry,
  noteStanding,
  staveDrawing,
  staveEditsIn,
  systemDrawing,
  writtenSystem,
} from "./savedEdits.ts";

/** The staves of a system, how they are drawn, and where their notes send OSC. */
export interface SystemSpec extends NotationSystemOptions {
  readonly uid?: string;
  readonly oscaddr?: string;
  /**
   * As with `click`, 0 or false here stops the notes from answering clicks; the playhead still
   * plays them.
   */
  readonly osc?: unknown;
  readonly click?: unknown;
}

/** Draws a notation cue at the element that carries it, in place of what was drawn there before. */
export function renderNotationCue(host: Element, { params }: Pick<CueOf<"cueNotation">, "params">): void {
  const pitches = readPitches(params);
  // Without pitches nothing is touched: an earlier drawing at this host stays.
  if (pitches.length === 0) return;
  keepDrawn(host, "renderNotationCue", `${pitches.length} pitches`, () => {
    const uid = settleUid(host, params.uid, "notation", pitches.length);
    // The first of the three that is text wins. `osc` may also be a switch such as 0, which is
    // passed over here and read by `areClicksOn`.
    const address = [params.oscaddr, params.oscAddr, params.osc].find((value) => typeof value === "string");
    const playing = { address: address || defaultAddress(uid), answersClicks: areClicksOn(params) };
    return (edits) => {
      const { dslOverride } = editsOf(uid);
      const override = dslOverride ? readOverride(dslOverride) : {};
      const overriding = readPitches(override);
      const written = overriding.length > 0 ? overriding : pitches;
      noteStanding(uid, [written]);
      // Read a second time, after `noteStanding` has been told the pitches that now stand. The
      // first reading was needed to find those pitches, since the override may replace them.
      const saved = editsOf(uid);
      // From the cue's text through its override and the saved edits to the edits of this one
      // drawing. The glisses are armed from the same layered options that are drawn.
      const options = layer<NotationOptions>(
        drawingOptions(params),
        drawingOptions(override),
        { ...staveDrawing(saved), glisses: saved.glisses },
        { ...staveDrawing(edits), glisses: edits.glisses },
      );
      const group = createNotation(written, options);
      const notes = armNotes(group, written, (index) => ({ uid, index }), playing);
      for (const gliss of options.glisses ?? []) armGliss(gliss, notes);
      return { uid, kind: "stave", pitches: [written], group, notes };
    };
  });
}

/** Draws a system of staves at an element, in place of what was drawn there before. */
export function renderNotationSystemCue(host: Element, spec: SystemSpec): void {
  const count = spec.staves?.length;
  if (!count) return;
  keepDrawn(host, "renderNotationSystemCue", `${count} staves`, () => {
    const uid = settleUid(host, spec.uid, "system", count);
    host.setAttribute("data-notation-kind", "system");
    const playing = { address: spec.oscaddr || defaultAddress(uid), answersClicks: areClicksOn(spec) };
    return (edits) => {
      // These are the pitches of the cue itself, also when `written` takes their place below.
      noteStanding(
        uid,
        spec.staves.map((stave) => stave.pitches),
      );
      const saved = editsOf(uid);
      // Staves written in passing edits come before saved ones, and saved ones before the cue's
      // own.
      const written = edits.written ?? saved.written;
      const system: NotationSystemOptions = written ? writtenSystem(written) : spec;
      const { staves } = system;
      const group = createNotationSystem({
        ...layer<NotationSystemOptions>(system, systemDrawing(saved, count), systemDrawing(edits, count)),
        staves: staves.map((stave, i) =>
          layer(
            stave,
            drawingOptions({ ...stave }),
            staveDrawing(staveEditsIn(saved, i)),
            staveDrawing(staveEditsIn(edits, i)),
          ),
        ),
      });
      // The drawn staves are matched to their pitches by position, and note numbers begin at 0 in
      // each stave.
      const notes = [...group.querySelectorAll(".velmora-notation-stave")].flatMap((stave, staveIdx) =>
        armNotes(stave, staves[staveIdx]!.pitches, (index) => ({ uid, staveIdx, index }), playing),
      );
      return { uid, kind: "system", pitches: staves.map((stave) => stave.pitches), group, notes };
    };
  });
}

type Draw = (edits: NotationSavedEntry) => Omit<DrawnNotation, "host" | "render">;

/** Draws now, and remembers how to draw again at the same place. */
function keepDrawn(host: Element, operation: string, size: string, prepare: () => Draw): void {
  // Catches only what fails in preparing and in the first drawing. A later call of `render` throws
  // to its caller.
  try {
    const draw = prepare();
    // Measured once and kept for later drawings, which therefore land at the same corner.
    const corner = hostCorner(host);
    const render = (edits: NotationSavedEntry = {}): DrawnNotation => {
      // Drawn before the old one is removed: if drawing fails, the old notation stays on the page.
      const notation = { host, ...draw(edits), render };
      removeNotation(host);
      notation.group.classList.add(RENDERED_CLASS);
      notation.group.setAttribute("data-notation-uid", notation.uid);
      notation.group.style.pointerEvents = "none";
      // Has to come before `addDragCompanion`, because a drag already made stands in front of this
      // translation and would be overwritten.
      notation.group.setAttribute("transform", `translate(${corner.x}, ${corner.y})`);
      host.after(notation.group);
      addDragCompanion(host, notation.group);
      addDragHandle(host, notation.group);
      rememberNotation(notation);
      return notation;
    };
    // The first drawing happens inside this message: without the call to `render` here, nothing
    // would appear.
    console.log(`[${operation}] uid=${render().uid}, ${size}`);
  } catch (error) {
    console.error(`[${operation}] failed:`, error);
  }
}

/** Names that were made up here: with other notes, the notation gets another. */
const counted = new WeakMap<Element, string>();

/** The name under which a notation's edits are saved and its notes send OSC. */
function settleUid(host: Element, written: unknown, kind: string, count: number): string {
  const before = host.getAttribute("data-notation-uid");
  // A name found on the host counts only if it was not made up here. With three pitches `h1`
  // becomes `notation_h1_3`; drawn again with four, it becomes `notation_h1_4`, while a name given
  // in the cue or the score stays.
  const known = written || (before !== counted.get(host) && before);
  const uid = String(known || `${kind}_${host.id || "anon"}_${count}`);
  if (!known) counted.set(host, uid);
  host.setAttribute("data-notation-uid", uid);
  return uid;
}

function defaultAddress(uid: string): string {
  return `/velmora/notation/${uid}/note`;
}

function areClicksOn({ osc, click }: { readonly osc?: unknown; readonly click?: unknown }): boolean {
  // Left out means on; only the number 0 and false switch clicks off.
  return [osc, click].every((value) => value !== 0 && value !== false);
}

/** What an edit says in place of the cue's own text; nothing when that is no notation. */
function readOverride(text: string): ParamsOf<"cueNotation"> {
  const cue = parseCueParams(text);
  return cue?.type === "cueNotation" ? cue.params : {};
}

function armNotes(
  stave: Element,
  pitches: readonly string[],
  identify: (index: number) => NoteIdentity,
  playing: Pick<ArmedNote, "address" | "answersClicks">,
): ArmedNote[] {
  const heads = [...stave.querySelectorAll<SVGGElement>(".notation-note")];
  // Heads and pitches are paired by position, so there must be one head for each pitch, in the
  // same order. Numbers are given before unreadable notes are dropped, which keeps later notes in
  // step with their saved edits.
  const notes = heads.map((head, i) => armNote(head, pitches[i]!, identify(i), playing));
  const readable = notes.filter((note) => note !== undefined);
  if (playing.answersClicks) readable.forEach(listenForClicks);
  return readable;
}

publish({ renderNotationCue, renderNotationSystemCue });
