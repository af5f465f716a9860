import { oscPacketOf } from "../../../common/oscPacket.ts";
import { animationUid } from "../../animation/animationUid.ts";
import { clearRunningAnimation, registerRunningAnimation } from "../../animation/registry.ts";
import { sendOSC } from "../../control/oscOutput.ts";
import { publishSignal, restoreSignal } from "../../control/publishSignal.ts";
import { type FrameTime, watchFrame } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { defineCue } from "../../engine/defineCue.ts";
import type { ArgsOf, CueValue } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { inWords } from "../../score/drawnName.ts";
import { isRendered } from "../../score/isRendered.ts";
import { isInMotion } from "../../score/motion.ts";
import { onMoved } from "../../score/movedElements.ts";
import { createOscOverlay, type OscOverlay } from "../../score/oscOverlay.ts";
import { pathTable } from "../../score/pathTable.ts";
import { noteProblem } from "../../score/problems.ts";
import { isOnScore, measureSpan, readScoreRuler, type WorldSpan } from "../../score/worldCoords.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { geometry, onRescaled } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { onRelocate } from "../../transport/jumps/relocate.ts";
import { heightAt, isNews, shareAlong } from "./laneValue.ts";

/**
 * `oscCtrl(addr:/filter, min:200, max:4000)` makes a drawn path a line of control: while the playhead is on it, its
 * height goes to outside software, and is the signals `uid.t` and `uid.v`.
 */
interface Lane {
  readonly uid: string;
  readonly addr: string;
  readonly min: number;
  readonly max: number;
  /** Says its value again and again, also while that stays the same. */
  readonly isContinuous: boolean;
  readonly path: SVGPathElement;
  readonly overlay: OscOverlay;
  /** Ends with the element's cues, or when the same cue takes its place. */
  readonly scope: Scope;
  /** Null until it is measured, which holds until something moves it. */
  place: WorldSpan | null;
  /** The playhead was put here, so what it finds is no event. */
  isLandedOn: boolean;
  sent: number | null;
  /** Ms of the page's clock. */
  sentAt: number;
}

const LEAST_GAP_MS = 30;

const lanes = new Set<Lane>();

function handleOscCtrlCue(element: Element, args: ArgsOf<"oscCtrl">): void {
  const params = lastOfEach(args);
  const addr = String(params["addr"] ?? "").trim();
  if (!addr) {
    console.warn("[oscCtrl] missing addr — skipping");
    return;
  }
  if (!(element instanceof SVGPathElement)) {
    console.warn("[oscCtrl] cue must be attached to a <path>");
    noteProblem(`oscCtrl/${addr}`, `${inWords(element)}: oscCtrl follows a drawn path, and this is none.`);
    return;
  }
  const [min, max] = [numberOr(params["min"], 0), numberOr(params["max"], 1)];
  const uid = animationUid(element, "oscCtrl", params);
  // Typed by hand, the cue comes again and again.
  for (const before of lanes) if (before.path === element && before.uid === uid) before.scope.dispose();
  // Whatever is written, its messages stand under an address of their own.
  const label = oscPacketOf({ type: "osc_control", addr })?.address ?? addr;
  const lane: Lane = {
    uid,
    addr,
    min,
    max,
    path: element,
    scope: scopeOf(element).child(),
    isContinuous: String(params["mode"] ?? "event").toLowerCase() !== "event",
    overlay: createOscOverlay({ anchorEl: element, label }),
    place: null,
    isLandedOn: true,
    sent: null,
    sentAt: Number.NEGATIVE_INFINITY,
  };
  lane.overlay.update(`${min} → ${max}`);
  lanes.add(lane);
  const stop = () => {
    lanes.delete(lane);
    lane.overlay.destroy();
    clearRunningAnimation(lane.uid);
  };
  registerRunningAnimation(lane.uid, { uid: lane.uid, stop });
  lane.scope.add(stop);
  console.log("[oscCtrl] START", lane.uid);
}

/** One look for all lanes. Only those that something moves are measured again. */
function tick({ now }: FrameTime): void {
  const due = [...lanes].filter(({ place, path }) => !place || isInMotion(path));
  const ruler = due.length > 0 ? readScoreRuler() : null;
  if (ruler) for (const lane of due) lane.place = measureSpan(lane.path, ruler);
  for (const lane of lanes) {
    const share = lane.place && shareAlong(lane.place, transport.playheadX, geometry.localScale ?? 1);
    if (share !== null && isRendered(lane.path)) follow(lane, share, now);
    lane.isLandedOn = false;
  }
}

function follow(lane: Lane, t: number, now: number): void {
  const { uid, addr, min, max } = lane;
  const v = heightAt(pathTable(lane.path), t, geometry.scrollMode === "vertical");
  if (lane.isLandedOn) restoreSignal("oscCtrl", uid, { t, v });
  const value = min + v * (max - min);
  if (now - lane.sentAt < LEAST_GAP_MS || !(lane.isContinuous || isNews(value, lane.sent, lane))) return;
  lane.sent = value;
  lane.sentAt = now;
  lane.overlay.update(`val:${value.toFixed(3)}  t:${t.toFixed(3)}`);
  sendOSC({ type: "osc_control", addr, uid, value, t, timestamp: Date.now() });
  if (!lane.isLandedOn) publishSignal("oscCtrl", uid, { t, v });
}

function numberOr(value: CueValue | undefined, usual: number): number {
  const number = typeof value === "string" && value.trim() === "" ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : usual;
}

defineCue("oscCtrl", {
  found({ element, cue }) {
    if (isOnScore(element)) handleOscCtrlCue(element, cue.args);
    return "taken";
  },
  fire: ({ args }, { element }) => element && handleOscCtrlCue(element, args),
});
watchFrame("signals", tick);
onMoved(({ element }) => {
  for (const lane of lanes) if (element.contains(lane.path)) lane.place = null;
});
onRescaled(() => {
  for (const lane of lanes) lane.place = null;
});
onRelocate(() => {
  for (const lane of lanes) lane.isLandedOn = true;
});
