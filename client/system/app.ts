/** The composition root: whatever registers itself is imported here, and the page is started. */
import "./animationEngine.ts";
import "./cueLanguage.ts";
import "../control/controlRouter.ts";
import "../control/oscOutput.ts";
import "../control/paramBinding.ts";
import "../control/transportSignal.ts";
import "../cues/cueDispatcher.ts";
import "../cues/legacyCueText.ts";
import "../cues/osc/oscCue.ts";
import "../cues/signalTriggerCues.ts";
import "../transport/advance.ts";
import "../transport/followRoom.ts";
import "../transport/teleportPlayhead.ts";
import { engine } from "animejs";
import { initBackgroundClock } from "../core/backgroundClock.ts";
import { startFrames } from "../core/frame.ts";
import { connectWebSocket } from "../core/room.ts";
import { announce } from "../core/windowEvents.ts";
import { initPlayheadOffset } from "../score/playheadOffset.ts";
import { initScoreZoom } from "../score/scoreZoom.ts";
import { isScoreView } from "../state/view.ts";
import { togglePlayButton } from "../transport/playState.ts";
import { initView } from "./initView.ts";
import { loadProject } from "./loadProject.ts";
import { wireTransportButtons } from "./transportButtons.ts";

initView();
if (isScoreView()) {
  wireTransportButtons();
  togglePlayButton();
  initBackgroundClock(() => engine.update());
  announce("velmora:background-clock-ready");
  initPlayheadOffset();
  initScoreZoom();
  startFrames();
}
void connectWebSocket();

const name = new URLSearchParams(location.search).get("project");
if (isScoreView() && name) void loadProject(name);
