import { onSoundsStopped } from "../engine/sounds.ts";
import { soundStateOf } from "./soundState.ts";

/** How often the sounds of a uid have been stopped; under null, how often all have. */
const stops = new Map<string | null, number>();

onSoundsStopped((uid) => stops.set(uid, (stops.get(uid) ?? 0) + 1));

/**
 * Taken when a sound is asked for, and asked after each wait: false once an exit, a stop or a panic has come, since
 * the sound must not begin any more then.
 */
export function takeStartToken(element: Element | null, uid = ""): () => boolean {
  const count = () =>
    (stops.get(null) ?? 0) + (stops.get(uid) ?? 0) + (element ? soundStateOf(element).spread : 0);
  const taken = count();
  return () => count() === taken;
}
