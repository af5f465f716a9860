/*
 * Opens two scores one after the other against the real registries. Each round looks first at what
 * opening has left, then wires one thing of each sort, so the second round shows both that the
 * first score's wiring has gone and that new wiring is accepted.
 */
import { expect, test } from "vitest";
import { reachMoment } from "../state/projectLife.ts";
import { beginGraphScan } from "./connectionGraph.ts";
import { addTriggerEdge, getEdges } from "./edges.ts";
import { registerFaderDefault, registerFaderUpdateCallback } from "./faderDefaults.ts";
import { bindParam, ownedBindingCount } from "./paramBinding.ts";
import { hasSubscribers } from "./paramBus.ts";
import { getUnresolvedRefs, noteRef } from "./refs.ts";
import { registerSignalTrigger } from "./signalTriggers.ts";
import { get, register } from "./velmoraTargets.ts";

test("what a score has wired is gone with it, and the next one is wired afresh", async () => {
  for (const score of ["first", "second"]) {
    await reachMoment("opening");
    const nothingLeft = [ownedBindingCount(), getEdges(), getUnresolvedRefs(), hasSubscribers(""), get("r1")];
    expect(nothingLeft, score).toEqual([0, [], [], false, undefined]);
    // In the second round a default still stands from the end of the first, unless opening drops
    // it; this callback fails the test if it is handed over.
    registerFaderUpdateCallback("fader", () => expect.unreachable("a default of the score before"));

    const el = document.body.appendChild(document.createElement("div"));
    const follow = { type: "signalRef", source: "fader", channel: "t" };
    bindParam(follow, () => {}, { owner: "synth:a:freq" });
    registerSignalTrigger("fader.t>0.5", () => {}, { key: el, cue: "a" });
    beginGraphScan(document.body);
    // Resolving to null makes this the one unresolved reference counted below.
    noteRef({ kind: "trig", name: "gone", el, cueExpr: "a", resolve: () => null });
    addTriggerEdge("gone", "a", el, "a");
    register("r1", { setParam() {} });
    expect([ownedBindingCount(), getEdges().length, getUnresolvedRefs().length]).toEqual([1, 1, 1]);
    registerFaderUpdateCallback("fader", () => {});
    registerFaderDefault("fader", "t", 0, 1, 0.5);
  }
});
