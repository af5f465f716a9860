/** The composition root: whatever registers itself is imported here, and the page is started. */
import "../animation/animationEngine.ts";
import "../animation/velmoraObserver.ts";
import "./cueLanguage.ts";
import "./forceReload.ts";
import "../control/controlRouter.ts";
import "../control/oscOutput.ts";
import "../control/paramBinding.ts";
import "../control/transportSignal.ts";
import "../cues/buttons/handOverlays.ts";
import "../engine/cueDispatcher.ts";
import "../cues/image.ts";
import "../engine/legacyCueText.ts";
import "../cues/notation/edit/notationEdit.ts";
import "../cues/notation/notationCue.ts";
import "../cues/midiClicks.ts";
import "../cues/osc/oscCue.ts";
import "../cues/pages/followViewNav.ts";
import "../cues/pages/navCue.ts";
import "../cues/pause/followPause.ts";
import "../cues/pinCues.ts";
import "../cues/randomCue.ts";
import "../engine/relayedCues.ts";
import "../engine/repeats.ts";
import "../engine/signalTriggerCues.ts";
import "../sound/soundCues.ts";
import "../cues/timers/countdown.ts";
import "../cues/timers/stopwatchCue.ts";
import "../core/roomEvents.ts";
import "../transport/advance.ts";
import "../transport/agreeOnSpeed.ts";
import "../transport/followRoom.ts";
import "../transport/playheadLook.ts";
import "../transport/teleportPlayhead.ts";
import { engine } from "animejs";
import { initBackgroundClock } from "../core/backgroundClock.ts";
import { startFrames } from "../core/frame.ts";
import { connectWebSocket } from "../core/room.ts";
import { announce } from "../core/windowEvents.ts";
import { initPagePicker } from "../cues/pages/pagePicker.ts";
import { initConnectionsButton } from "../desk/connections/connectionsViewButton.ts";
import { initTopbarOverflow } from "../desk/topbarOverflow.ts";
import { localProjectFS } from "../files/localProjectFS.ts";
import { populateProjectMenu } from "../projects/choose/projectMenus.ts";
import { initProjectFromURL, registerReturnToScore } from "../projects/open/pageAddress.ts";
import { checkProjectMigration } from "../projects/upkeep/migrationNotice.ts";
import { initPlayheadOffset } from "../score/playheadOffset.ts";
import { initScoreZoom } from "../score/scoreZoom.ts";
import { returnToScrollingScore } from "../transport/pages/returnToScore.ts";
import { initPage } from "./initPage.ts";
import { initTransport, initTransportView } from "./initTransport.ts";
import { initView } from "./initView.ts";
import { addTabletStyles } from "./tabletStyles.ts";

/** A notice comes when the page has settled. */
const MIGRATION_DELAY_MS = 1500;

/**
 * Comes first because it hides what the view does not show, and because its answer decides which
 * of the branches below runs. The views "live", "signals" and "controlxy" match neither branch and
 * go straight on to the room connection.
 */
const view = initView();
addTabletStyles();
initPage();
initTopbarOverflow();
// This call starts the frames by itself, so the conductor's window needs no `startFrames` here.
// The score view sets up more, and starts them at the end of its own branch.
if (view === "transport") initTransportView();
if (view === "score") {
  initTransport();
  initPagePicker();
  registerReturnToScore(() => returnToScrollingScore({ local: true }));
  initBackgroundClock(() => engine.update());
  // Follows the setup of the clock, so that whoever hears it finds the clock in place. The modules
  // imported above have already run by now and can be listening.
  announce("velmora:background-clock-ready");
  // A folder of an earlier visit would ask for access again.
  localProjectFS.close();
  initPlayheadOffset();
  initScoreZoom();
  initConnectionsButton();
  // Not awaited: the menu fills while the rest of the setup goes on, and a slow answer holds up
  // neither the frames nor the connection.
  void populateProjectMenu();
  setTimeout(checkProjectMigration, MIGRATION_DELAY_MS);
  // Last in the branch, so that the synchronous setup above is done before the first frame runs.
  // The project menu may still be filling at that point.
  startFrames();
}
// These last two calls are made in every view. Neither waits for the other, so a project can begin
// to open before the room has answered.
void connectWebSocket();
void initProjectFromURL();
