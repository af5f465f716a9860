/** What the help site tells the editor of cues. */
export interface CueHelp {
  /** By the names of the cues that have a page of their own. */
  readonly pages: Readonly<Record<string, CuePage>>;
}

interface CuePage {
  readonly summary: string;
  /** A cue to begin with. */
  readonly example: string;
  readonly takesUid: boolean;
}

const SITE = "/velmora/docs/";

/** Empty until the help site has answered. */
export let cueHelp: CueHelp = { pages: {} };

export async function readCueHelp(): Promise<void> {
  const answer = await fetch(`${SITE}cue-editor.json`);
  if (answer.ok) cueHelp = await answer.json();
}

export function helpPageOf(cue: string): string | null {
  return Object.hasOwn(cueHelp.pages, cue) ? `${SITE}cues/${cue}/` : null;
}
