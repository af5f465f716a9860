import { drawingScope } from "../state/project.ts";
import { transport } from "../state/transport.ts";
import { onPlayState } from "./playState.ts";

/** Hides a notice about the open drawing while the score plays: it asks for what nobody wants in the middle of the music. */
export function giveWayToMusic(notice: HTMLElement): void {
  const follow = () => {
    notice.hidden = transport.isPlaying;
  };
  follow();
  drawingScope()?.add(onPlayState(follow));
}
