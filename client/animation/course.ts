import { forgetSource } from "../control/publishSignal.ts";
import { happening } from "../core/happening.ts";
import { animationTime } from "./animationClock.ts";
import type { AnimCfg, Course } from "./animCfg.ts";
import { type ArmEvent, type ArmState, nextArmState } from "./arming/armRules.ts";
import { showHowItStands } from "./arming/looks.ts";
import { carryTo } from "./carried.ts";
import { cancelPendingStartByUid } from "./pendingStarts.ts";
import type { Run, RunPlace } from "./run.ts";

/**
 * The course of an animation, from its cue to its end. How it stands is written here alone, and its look follows:
 * what happens to it is a call of the function of that name.
 */
export interface Animated {
  readonly el: Element;
  readonly cfg: AnimCfg;
}

/** Seconds from waiting to running and back, under a performer's hand. */
const HAND_FADE = 0.4;

/** Lets this file write what the types forbid to all others. */
const own = (cfg: AnimCfg): { -readonly [Key in keyof AnimCfg]: AnimCfg[Key] } => cfg;

export function newCourse(state: ArmState, isMet = false): Course {
  return {
    _armState: state,
    _anim: null,
    _stopped: false,
    _begunAt: 0,
    _event: undefined,
    _isMet: isMet,
    _fadeInTriggered: false,
    _isTried: false,
    _restsSince: undefined,
  };
}

/** Whether it moves, or rests where it will go on: nobody has ended it. */
export function isAtWork({ _anim, _stopped }: Pick<Course, "_anim" | "_stopped">): boolean {
  return _anim !== null && !_stopped;
}

/** Whether only a performer's hand starts it. */
export function waitsForHand({ _armed, _armState }: AnimCfg): boolean {
  return _armed && _armState !== "running" && _armState !== "paused";
}

/** Whether it waits for a performer, or out of sight, until its cue has come by. */
export function waitsForCue({ _armed, _armOpacity, _fadeInTriggered }: AnimCfg): boolean {
  return _armed || (_armOpacity === 0 && !_fadeInTriggered);
}

/** The animation's cue has come by: performers can start what waits for them, and what was out of sight appears. */
export function meetCue(animation: Animated): void {
  own(animation.cfg)._isMet = true;
  arm(animation);
  appear(animation);
}

/** Lets performers start what waits for them. */
export function arm({ el, cfg }: Animated): void {
  const next = after(cfg, "cue");
  if (!next) return;
  own(cfg)._armState = next;
  showHowItStands(el, cfg, cfg._armFade);
}

/** Lets an element appear that waits out of sight, once. */
export function appear({ el, cfg }: Animated): void {
  if (cfg._armed || cfg._fadeInTriggered) return;
  own(cfg)._fadeInTriggered = true;
  showHowItStands(el, cfg, cfg._fadeIn ?? 0);
}

/** The animation is to begin, perhaps after a delay: where a stop has left it counts no more. */
export function awaitStart(cfg: AnimCfg): void {
  if (cfg._stopped) own(cfg)._anim = null;
}

/** A run begins in place of the one before: from its beginning, or where others have it. */
export function beginRun(cfg: AnimCfg, at: RunPlace | null, begin: () => Run | null): void {
  const mine = own(cfg);
  // Who joins others has no start of its own any more.
  if (at) cancelPendingStartByUid(cfg.uid);
  cfg._anim?.stop();
  if (!cfg._armed) mine._armState = "running";
  mine._stopped = false;
  mine._restsSince = undefined;
  if (at === null) mine._begunAt = performance.now();
  mine._event = happening().event ?? undefined;
  mine._anim = begin();
}

/** Keeps the run of an animation whose cue has fired anew: it goes on until the new one begins. */
export function takeOver(cfg: AnimCfg, { _anim, _stopped, _restsSince, _currentT }: AnimCfg): void {
  Object.assign(own(cfg), { _anim, _stopped, _restsSince, _currentT });
}

/**
 * Does as a performer here or another page says: starts an animation, pauses it or lets it go on, at a place if one is
 * given. Answers how it stands then; undefined when nothing has come of it.
 */
export function obeyHand(
  { el, cfg }: Animated,
  event: "hit" | "running" | "paused",
  at?: RunPlace,
): ArmState | undefined {
  const next = after(cfg, event);
  if (!next) return undefined;
  const goesOn = cfg._armState === "paused" && isAtWork(cfg) && at === undefined;
  // What is due to begin would do so although it is paused by then, or has begun.
  cancelPendingStartByUid(cfg.uid);
  wake(cfg);
  own(cfg)._armState = next;
  if (next === "paused") {
    cfg._anim?.pause();
    if (at) carryTo(cfg, at);
  } else if (goesOn) cfg._anim?.play();
  else cfg._start(at);
  // It has begun on the other page, a moment ago.
  if (event !== "hit") own(cfg)._begunAt = 0;
  showHowItStands(el, cfg, HAND_FADE);
  return next;
}

/** Ends an animation, as a stop does on all screens. What waited for a hand waits for the next one, where it stands. */
export function endAnimation({ el, cfg }: Animated): void {
  // It has no run of its own: its signal goes on.
  if (cfg._anim?.kind === "bound") return;
  cancelPendingStartByUid(cfg.uid);
  wake(cfg);
  cfg._anim?.stop();
  own(cfg)._stopped = true;
  const next = after(cfg, "ended");
  own(cfg)._armState = next ?? (cfg._armed ? cfg._armState : "idle");
  if (next) showHowItStands(el, cfg, HAND_FADE);
}

/** Ends a run, since something else moves its element. What performers have in hand begins anew with the next hit. */
export function letGo(cfg: AnimCfg): void {
  cfg._anim?.stop();
  const state = cfg._armed ? (after(cfg, "paused") ?? cfg._armState) : "idle";
  Object.assign(own(cfg), { _anim: null, _armState: state, _restsSince: undefined });
}

/** Has an animation wait as it did before its cue and any hand, and say nothing of where it has been. */
export function takeBack(cfg: AnimCfg): void {
  cancelPendingStartByUid(cfg.uid);
  forgetSource(cfg.kind, cfg.uid);
  cfg._anim?.stop();
  Object.assign(own(cfg), newCourse(cfg._armed ? cfg._waitsAs : "idle"), {
    _stopped: true,
    _currentT: undefined,
  });
}

/** Has an animation rest that nobody sees. */
export function rest(cfg: AnimCfg): void {
  cfg._anim?.pause();
  own(cfg)._restsSince = animationTime();
}

/** Has it go on where it would be had it been seen all the time, as it was on other screens. */
export function wake(cfg: AnimCfg): void {
  const { _restsSince } = cfg;
  if (_restsSince === undefined) return;
  own(cfg)._restsSince = undefined;
  cfg._anim?.play(_restsSince);
}

/**
 * Keeps an animation to the screen of its author, who has only tried its cue. Unless it was at work `before` for all, no
 * playhead takes that back, and it does not outlast the trial.
 */
export function keepToThisScreen(cfg: AnimCfg, before: Pick<Course, "_anim" | "_isMet"> | undefined): void {
  const { _anim = null, _isMet = false } = before ?? {};
  Object.assign(own(cfg), { sync: false, _isMet, _isTried: !_isMet && _anim === null });
}

function after({ _armed, _armState }: AnimCfg, event: ArmEvent): ArmState | undefined {
  return _armed ? nextArmState(_armState, event) : undefined;
}
