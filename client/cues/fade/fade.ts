import { type AnimCfg, readCommonArguments } from "../../animation/animCfg.ts";
import { readInit } from "../../animation/arming/armRules.ts";
import { meetCue, newCourse } from "../../animation/course.ts";
import { registerAnimation, velmoraAnimRegistry } from "../../animation/registry.ts";
import type { RunPlace } from "../../animation/run.ts";
import { defineCue } from "../../engine/defineCue.ts";
import type { ArgsOf, CueOf } from "../../parser/ast.ts";
import { readWord } from "../../parser/cueParameter.ts";
import { isCueOf } from "../../parser/nodes.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { shareStanding } from "../../transport/room/standing.ts";
import {
  arrangeFades,
  conditionalLooks,
  forgetFade,
  noteFade,
  noteFired,
  resetFade,
  secondsSince,
} from "./fadesInOrder.ts";
import type { Drawn } from "./opacity.ts";
import { beginFade, endFade, type Fade, fadeOn, holdFades, showSince } from "./playFade.ts";
import { fadeParams, findTarget } from "./readFade.ts";

/** `fade(mode:in, dur:2)` changes the opacity of its element, or of the one that `target:` names. */
type FadeCue = CueOf<"cueFade">;

/** Fades that were read with the score, by the element that carries their cue. */
const read = new WeakMap<Element, Fade[]>();
/** What a button or another cue has fired last on an element. */
interface LooseFade {
  readonly fade: Fade;
  /** In ms of the page's monotonic clock; null once a reset has taken it back. */
  since: number | null;
}

const loose = new Map<Drawn, LooseFade>();

/** `isOwn`: the element bears the cue, which nothing else has to fire. */
function makeFade(cue: FadeCue, target: Drawn, element: Element, isOwn: boolean): Fade {
  const params = fadeParams(cue.args);
  const name = String(params["uid"] ?? target.id).replace(/[^\w-]/g, "") || "fade";
  const trig = readWord(cue, "trig") || "playhead";
  // The playhead never comes by on a page.
  const startsWithScore = isOwn && (trig === "auto" || (trig === "playhead" && !isOnScore(element)));
  const cfg: AnimCfg = {
    ...readCommonArguments(element === target ? cue.args : [...cue.args, ...SEEN_ELSEWHERE]),
    ...readInit("show", trig),
    uid: freeUid(name, element !== target),
    kind: "fade",
    mode: params.mode,
    trig,
    startsWithScore,
    fromCueTrigger: false,
    label: null,
    speedMultiplier: 1,
    ...newCourse("registered"),
    _start: (at) => begin(fade, at),
    _reset() {
      resetFade(fade);
      const last = loose.get(target);
      if (last?.fade === fade) last.since = null;
    },
  };
  const fade: Fade = { cue, el: element, target, params, name, cfg, ends: new Set() };
  return fade;
}

/** Turns the observer off: whether anybody sees the cue's element says nothing of the one that fades. */
const SEEN_ELSEWHERE: ArgsOf<"cueFade"> = [{ type: "observer", value: "off" }];

function begin(fade: Fade, at?: RunPlace): void {
  beginFade(fade, at && { phase: at.phase, since: secondsSince(fade) });
  noteFired(fade);
}

/** A uid that no animation has: other cues may animate the same element under its name. */
function freeUid(name: string, isElsewhere: boolean): string {
  let uid = isElsewhere ? `${name}_fade` : name;
  for (let count = 1; velmoraAnimRegistry[uid]; count++) uid = `${name}_fade${count > 1 ? count : ""}`;
  return uid;
}

function register(fade: Fade) {
  return registerAnimation(fade.el, "fade", fade.cfg, () => begin(fade));
}

/** `joinedAt`: the others have had the fade since then. */
function fireLoose(cue: FadeCue, element: Element | null, joinedAt?: number): void {
  const target = findTarget(fadeParams(cue.args), element);
  if (!target) {
    console.warn("[cueFade] No valid target, aborting.");
    return;
  }
  const last = loose.get(target);
  const entry = last && velmoraAnimRegistry[last.fade.cfg.uid];
  if (last && entry?.cfg === last.fade.cfg) {
    if (last.fade.cue === cue) {
      last.since = performance.now();
      begin(last.fade);
      return;
    }
    entry.scope.dispose();
  }
  const fade = makeFade(cue, target, element ?? target, false);
  const fired: LooseFade = { fade, since: joinedAt ?? performance.now() };
  loose.set(target, fired);
  register(fade).scope.add(() => {
    endFade(fade);
    if (loose.get(target) === fired) loose.delete(target);
  });
  if (joinedAt === undefined) begin(fade);
  else showSince(fade, (performance.now() - joinedAt) / 1000);
}

defineCue("cueFade", {
  readsDrawing: true,
  found({ cue, element }) {
    const target = findTarget(fadeParams(cue.args), element);
    if (!target) return undefined;
    const fade = makeFade(cue, target, element, true);
    read.set(element, [...(read.get(element) ?? []), fade]);
    scopeOf(element).add(() => {
      read.delete(element);
      forgetFade(fade);
    });
    noteFade(fade);
    register(fade);
    // A page that joins late has started it where the room has it.
    if (fade.cfg.startsWithScore && !fade.cfg._anim) begin(fade);
    return undefined;
  },
  fire(cue, { element }) {
    const fade = element && read.get(element)?.find((fade) => fade.cue === cue && fade.target.isConnected);
    if (!fade) {
      fireLoose(cue, element);
      return;
    }
    meetCue(fade);
    begin(fade);
  },
  unwind({ ast, element }) {
    const fade = read.get(element)?.find(({ cue }) => cue === ast);
    if (!fade?.cfg._isMet) return undefined;
    endFade(fade);
    arrangeFades();
    return "fade reset";
  },
  /** `fadesInOrder.ts` finds out for all of them together how they look from there. */
  overtake() {},
  stop: holdFades,
});
/** What the score itself says of its fades, each page works out alone, but for conditions. */
shareStanding("fade", {
  tell: () => [
    ...[...loose.values()].flatMap(({ fade: { cue, el: element, target }, since }) => {
      const last = fadeOn(target);
      return since === null || (last && last.cue !== cue) ? [] : { cue, element, since };
    }),
    ...conditionalLooks().map(({ cue, el: element, cfg }) => ({ cue, element, since: cfg._begunAt })),
  ],
  join({ cue, element, since }) {
    const text = JSON.stringify(cue);
    const own = element && read.get(element)?.find((fade) => JSON.stringify(fade.cue) === text);
    if (own?.cfg._isMet) return;
    if (own) {
      showSince(own, (performance.now() - since) / 1000);
      meetCue(own);
      noteFired(own);
      return;
    }
    const isKnown = [...loose.values()].some(({ fade }) => fade.el === element);
    if (isCueOf(cue, "cueFade") && !isKnown) fireLoose(cue, element, since);
  },
});
