import { type PadSettings, readPad } from "../../cues/controlXY/padSettings.ts";
import { cueTextOf } from "../../engine/cueText.ts";
import { fetchFresh } from "../../files/pageFiles.ts";
import type { CueOf } from "../../parser/ast.ts";
import { cuesIn } from "../../parser/cueId.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { listScoreFiles } from "../../projects/open/chooseScoreFile.ts";
import { listPageFiles } from "../../score/pageRegistry.ts";
import { parseScore } from "../../score/parseScore.ts";

/** A control pad as it stands in a file of the project. */
export interface DrawnPad {
  readonly cue: CueOf<"cueControlXY">;
  readonly settings: PadSettings;
  readonly drawing: SVGSVGElement;
  /** Of the element that bears the cue, among those that `BEARERS` finds in the drawing. */
  readonly index: number;
  /** Of the file. */
  readonly address: string;
}

export const BEARERS = '[data-velmora*="controlXY"], [id*="controlXY"]';

/** All pads of a project, on its scores and its pages. The parts of several players can hold the same one. */
export async function findPads(project: string): Promise<readonly DrawnPad[]> {
  const folder = `/scores/${encodeURIComponent(project)}/`;
  const [scores, pages] = await Promise.all([
    listScoreFiles(project),
    listPageFiles(`${folder}pages/`, project),
  ]);
  const addresses = [
    ...scores.map((file) => folder + encodeURIComponent(file)),
    ...pages.map((file) => `${folder}pages/${encodeURIComponent(file)}`),
  ];
  const pads = (await Promise.all(addresses.map(readPads))).flat();
  return pads.filter(({ settings: { uid } }, at) => pads.findIndex((pad) => pad.settings.uid === uid) === at);
}

async function readPads(address: string): Promise<DrawnPad[]> {
  const answer = await fetchFresh(address);
  // A project of pages alone has no score.
  if (answer.status === 404) return [];
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const drawing = parseScore(await answer.text());
  return Array.from(drawing.querySelectorAll(BEARERS)).flatMap((bearer, index) =>
    cuesIn(cueTextOf(bearer) ?? "").flatMap((text) => {
      const cue = readPadCue(text);
      return cue ? { cue, settings: readPad(lastOfEach(cue.args), bearer.id), drawing, index, address } : [];
    }),
  );
}

function readPadCue(text: string): CueOf<"cueControlXY"> | null {
  try {
    const tree = parseCueToAST(text);
    return tree?.type === "cueControlXY" ? tree : null;
  } catch {
    // The log has heard of it.
    return null;
  }
}
