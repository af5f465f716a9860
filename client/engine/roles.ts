import type { CueAst } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { identity } from "../state/identity.ts";

/** Whether this page plays the sounds of all roles, since it bears none of the project's role names. */
export function isHearAllClient(): boolean {
  const { savedClientNames, localClientName = "" } = identity;
  return savedClientNames.length > 0 && !savedClientNames.includes(localClientName);
}

/** In place of a name: a performer has muted the sound for all, those who hear everything included. */
export const NOBODY = "__muted__";

/** Whether a sound is played here: `playback:` names the clients that play it, and without it all do. */
export function shouldPlayOnThisClientDSL(cue: CueAst): boolean {
  const roles = [cueParameter(cue, "playback") ?? []].flat().map(String);
  if (roles.includes(NOBODY)) return false;
  return roles.length === 0 || roles.includes(identity.localClientName ?? "") || isHearAllClient();
}
