import { isInside } from "../../engine/crossing.ts";
import { edgesOf } from "../../engine/cueEdges.ts";
import { secondsInside } from "../../engine/meetingTime.ts";
import type { FileSoundType, ParamsOf } from "../../parser/ast.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { cueState } from "../../state/cueState.ts";
import { referenceWidth } from "../../state/geometry.ts";
import { onProject } from "../../state/projectLife.ts";
import { unitsBetween } from "../../state/scoreDirection.ts";
import { transport } from "../../state/transport.ts";
import { onRelocate } from "../../transport/jumps/relocate.ts";
import { jumpsAbout } from "../voices/audioRequest.ts";
import { beginningOf } from "../voices/segment.ts";
import { numberIn } from "../voices/steps.ts";
import { activeAudioCues, ringingVoices } from "../voices/voices.ts";
import { untilMet } from "./untilMet.ts";

/** Which sounds the cues of the score may play, and when. */

interface ExpectedSounds {
  readonly files: readonly string[];
  readonly params: ParamsOf<FileSoundType>;
}

/** A cue that may play a file, as the playhead stands now. */
export interface SoundAhead {
  readonly file: string;
  /** Milliseconds until it may begin at the earliest. */
  readonly inMs: number;
  /** Seconds of it that are over for whoever joins it. */
  readonly missed: number;
  readonly params: ParamsOf<FileSoundType>;
}

/** What has to be at hand of a file, for all cues that may play it. */
export interface SoundNeed {
  readonly inMs: number;
  /** Some of its voices may play backwards. */
  readonly isTurned: boolean;
  /** Nobody knows before where in the file a voice begins. */
  readonly isWhole: boolean;
}

/** Milliseconds within which a hand may want what the playhead does not meet. */
const BY_HAND_MS = 60_000;

const expected = new Map<Element, ExpectedSounds[]>();
/** World units. */
let lastJump: { readonly from: number; readonly x: number } | null = null;

/** Has what a cue may play ready in time, as long as its element has the cue. */
export function expectSounds(
  element: Element,
  files: readonly string[],
  params: ParamsOf<FileSoundType>,
): void {
  expected.set(element, [...(expected.get(element) ?? []), { files, params }]);
  scopeOf(element).add(() => expected.delete(element));
}

/** All that the cues of the open drawings may play. */
export const expectedFiles = (): string[] => [...expected.values()].flat().flatMap(({ files }) => [...files]);

export function soundsAhead(): SoundAhead[] {
  const entries = new Map(cueState.cues.map((entry) => [entry.element, entry]));
  const { duration, speedMultiplier, playheadX } = transport;
  const fromHere = (x: number) => unitsBetween(playheadX, x);
  const jump = lastJump && { from: fromHere(lastJump.from), to: fromHere(lastJump.x) };
  const msPerUnit = duration / (referenceWidth() || 1) / speedMultiplier;
  return Array.from(expected, ([element, sounds]) => {
    const entry = entries.get(element);
    const edges = entry && edgesOf(entry);
    const inMs = edges ? untilMet(edges, msPerUnit, jump) : BY_HAND_MS;
    const missed = edges && isInside(edges) ? secondsInside(entry) : 0;
    return sounds.flatMap(({ files, params }) => files.map((file) => ({ file, params, inMs, missed })));
  }).flat();
}

/** By file, with what sounds now. */
export function soundNeeds(): Map<string, SoundNeed> {
  const needs = new Map<string, SoundNeed>();
  const note = (file: string, { inMs, isTurned, isWhole }: SoundNeed) => {
    const known = needs.get(file);
    needs.set(file, {
      inMs: Math.min(inMs, known?.inMs ?? inMs),
      isTurned: isTurned || (known?.isTurned ?? false),
      isWhole: isWhole || (known?.isWhole ?? false),
    });
  };
  for (const { file, inMs, params } of soundsAhead())
    note(file, { inMs, isTurned: mayTurn(params), isWhole: jumpsAbout(params) });
  for (const { filename } of [...activeAudioCues.values(), ...ringingVoices])
    note(filename, { inMs: 0, isTurned: false, isWhole: false });
  return needs;
}

/** Where in a file a cue begins, as far as that is written, and in which direction. */
export function beginningIn(duration: number, { params, missed }: SoundAhead) {
  const [first = 0, out = 0, seg = 0] = [params["in"], params["out"], params["seg"]].map(numberIn);
  const speed = numberIn(params.speed ?? params.pitch) || 1;
  return { seconds: beginningOf(duration, { in: first, out, seg, speed }, missed), isReversed: speed < 0 };
}

/** Whether a speed below 0 is written anywhere, or can be drawn. */
function mayTurn({ speed, pitch, pitchValues, reverse, bidirectional }: ParamsOf<FileSoundType>): boolean {
  return (
    Boolean(reverse || bidirectional) || /-[\d.]|birand/.test(JSON.stringify([speed, pitch, pitchValues]))
  );
}

onRelocate(({ from, x, cause }) => {
  if (cause === "cue") lastJump = { from, x };
});
onProject("opening", () => {
  lastJump = null;
});
