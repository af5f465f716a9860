import { onProject } from "../../state/projectLife.ts";

/** Uids whose next sound goes backwards. */
const turned = new Set<string>();
onProject("opening", () => turned.clear());

/** There and back: the speed at a uid's first trigger, its opposite at the second, and so on. */
export function nextBidirectionalSpeed(uid: string, speed: number): number {
  if (turned.delete(uid)) return -speed;
  turned.add(uid);
  return speed;
}
