/*
 * Makes o2p an element cue: its arguments become a plan, pose places the object, begin runs it
 * along the path and rest ends its way. The imports without names are needed for what they set up
 * when loaded.
 */
import { readCommonArguments } from "../../animation/animCfg.ts";
import { defineElementCue } from "../../animation/elementCue.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { goOnUnseenIf } from "../../animation/velmoraObserver.ts";
import "./faders/faderFingers.ts";
import "./faders/faderTurns.ts";
import "./faders/nameFader.ts";
import "./faders/targetButtons.ts";
import { makeFader } from "./faders/fader.ts";
import { runAlong } from "./journeyRun.ts";
import { readPathPlan } from "./pathPlan.ts";
import "./pauseDrag.ts";
import { retune, tunedPlan } from "./retune.ts";
import "./spatial/spatialMap.ts";
import { endWay, giveWay, travellerOf } from "./traveller.ts";

/** `o2p(path:river, dur:20)` carries its element along a path of the drawing. */
defineElementCue("cueO2P", {
  manners: {
    label: { anchorMode: "object", color: "purple", sizeMode: "follow" },
    valueAt: "path",
    ignoresId: true,
    isRaised: true,
    startsArmed: "edge",
  },
  giveToHands(element, uid, args) {
    if (readCommonArguments(args).trig !== "touch") return false;
    makeFader(element, uid, args);
    return true;
  },
  plan: readPathPlan,
  // A start of null, written as start:auto, means the place on the path that belongs to where the
  // object was drawn.
  pose({ element }, plan) {
    const traveller = giveWay(element, plan);
    traveller?.moveTo(plan.start ?? traveller.drawnAt);
  },
  // Without a traveller, or with an empty table, there is no run. Changes that retune has stored
  // take precedence over the plan.
  begin(stage, plan) {
    const traveller = travellerOf(stage.element);
    return traveller && traveller.table.length > 0
      ? runAlong(stage, tunedPlan(stage.cfg, plan), traveller)
      : null;
  },
  retune,
  rest: ({ element }) => endWay(element),
});

// Its followers are due on every page, whoever sees it.
goOnUnseenIf((uid) => {
  const cfg = velmoraAnimRegistry[uid]?.cfg;
  return cfg?.kind === "o2p" && cfg.astArgs.some(({ type }) => type === "next");
});
