import type { Scope } from "../../core/scope.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { drawingScope, project } from "../../state/project.ts";

const NAMED = /\buid\s*:\s*["']?([^"',)\s]+)/g;

/** The drawing in which the speakers of each uid are followed. */
const followed = new Map<string, Scope | null>();

/** Whether some cue, such as a button's, can show and hide what bears this uid. */
export function hasSpeaker(uid: string): boolean {
  // It may stand on a page that is not on the screen.
  return project.projectPages.length > 0 || speakersOf(uid).length > 0;
}

/** Calls back once the last such cue of this drawing has gone; never, where there is none. */
export function onUnspoken(uid: string, task: () => void): void {
  const drawing = drawingScope();
  const speakers = speakersOf(uid);
  if (speakers.length === 0 || followed.get(uid) === drawing) return;
  followed.set(uid, drawing);
  const look = () => {
    if (followed.get(uid) !== drawing || drawing?.signal.aborted) return;
    followed.delete(uid);
    if (hasSpeaker(uid)) onUnspoken(uid, task);
    else task();
  };
  // By then, an element that is only read anew has its cues again.
  for (const element of speakers) scopeOf(element).add(() => queueMicrotask(look));
}

function speakersOf(uid: string): Element[] {
  return [...document.querySelectorAll('[data-velmora*="ui("]')].filter((element) => {
    const names = element.getAttribute("data-velmora")!.matchAll(NAMED);
    return [...names].some(([, name]) => name === uid);
  });
}
