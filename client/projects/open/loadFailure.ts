import { reasonOf } from "../../core/askServer.ts";
import { NoSuchProject } from "../../files/projectContents.ts";

/** Why a project did not open and what to do about it, in words for a musician. */
export function describeLoadFailure(project: string, error: unknown): string {
  const reason = reasonOf(error);
  if (error instanceof NoSuchProject)
    return `There is no “${project}” on this server. Check the link for a slip, or choose a piece here.`;
  if (error instanceof TypeError && /fetch|network/i.test(reason))
    return `“${project}” could not be opened: the server does not answer. Check that it is running and that this device is on its network.`;
  if (reason.startsWith("Failed to load"))
    return `“${project}” has no score that can be read. Its drawing must lie in the project's folder under the name score.svg.`;
  if (reason.startsWith("The drawing does not parse"))
    return `The score of “${project}” is damaged: ${reason.slice(reason.indexOf(":") + 2)}. Repair score.svg there, or save it again from your drawing program: this page then opens it by itself.`;
  if (reason.startsWith("No <svg> root"))
    return `The score of “${project}” holds no drawing. Open score.svg in your drawing program and save it again as SVG.`;
  return `“${project}” could not be opened: ${reason}`;
}
