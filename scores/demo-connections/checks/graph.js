/*
 * Compares the parsed arguments of cues, the list of unresolved names, the paths on the bus and
 * the edges between objects with what this score should yield. Each group loads its client module
 * and hands its tests to `check` one by one. Most of them only read; `namespaceChecks` also sends
 * a signal and subscribes for a moment. The expected uids, ranges and parameters are those of this
 * score, so a change to its cues has to be followed here.
 */
import { cueArgument, publishAfter, targetsOf } from "./fixture.js";

/** The connections as the score's scan has read them, with nothing playing, and the names they go by. */

export async function referenceChecks(check) {
  const { getUnresolvedRefs } = await import("/client/refs.js");
  // Read once, before the tests, which all judge this same list.
  const unresolved = getUnresolvedRefs().map(({ name }) => name);

  await check("follow() parses into a signalRef with its range", () => {
    const freq = cueArgument("sBound", "freq");
    if (freq?.type !== "signalRef") return `freq is ${JSON.stringify(freq)}, not a signalRef`;
    // As text, the list 90, 2000 becomes "90,2000", which compares both numbers and their order at
    // once.
    const isRight = freq.source === "fx" && freq.channel === "t" && String(freq.range) === "90,2000";
    return isRight || `got ${JSON.stringify(freq)}`;
  });
  await check("a 4th name argument becomes a curve", () => {
    const curve = cueArgument("sCurve", "freq")?.curve;
    return curve === "exp2" || `curve is ${curve}`;
  });
  await check("a leading slash makes an oscRef, not a uid reference", () => {
    const freq = cueArgument("sOsc", "freq");
    if (freq?.type !== "oscRef") return `type is ${freq?.type}`;
    // The address keeps its leading slash, by which the graph's test finds it again.
    return (freq.address === "/pedal/1" && String(freq.range) === "90,2000") || JSON.stringify(freq);
  });
  await check(
    "an oscRef source is NOT reported as a missing uid",
    () => !unresolved.some((name) => name.startsWith("/")) || "an OSC address was treated as a uid",
  );
  await check("no FALSE positives — every working reference stays unreported", () => {
    // Other names may stand in the list without failing the test; these three may not.
    const wrong = unresolved.filter((name) => ["mover", "fx.t", "edge"].includes(name));
    return wrong.length === 0 || `falsely reported: ${JSON.stringify(wrong)}`;
  });
  await check(
    "a reference resolved later in the same walk is not reported",
    () => !unresolved.includes("mover") || "document order produced a false positive",
  );
}

export async function namespaceChecks(check) {
  const { get, hasSubscribers, snapshot, subscribe } = await import("/client/paramBus.js");

  await check("publish() writes one path; the typed namespace is gone", async () => {
    // `signalChecks` leaves `fx.t` at 0, so 0.25 cannot be a leftover. The kind `o2p` is handed
    // over as well, but must not show in the path.
    await publishAfter(25, "o2p", "fx", { t: 0.25 });
    if (get("fx.t") !== 0.25) return `agnostic path not written: ${get("fx.t")}`;
    const typed = get("o2p:fx.t");
    return typed === undefined || typed === null || `typed path still written: ${typed}`;
  });
  await check("no typed paths anywhere on the live bus", () => {
    // A path such as `rotate:r1.norm` would be caught, while those that begin with `osc:` are let
    // through.
    const typed = Object.keys(snapshot("")).filter((path) => /^[a-z]+:/i.test(path) && !/^osc:/.test(path));
    return typed.length === 0 || `still present: ${JSON.stringify(typed.slice(0, 5))}`;
  });
  await check("the observer's modulation check sees a real subscriber", () => {
    const end = subscribe("obsCheck.angle", () => {});
    const isSeen = hasSubscribers("obsCheck.");
    // Ends the subscription before answering, so that none is left on the bus whatever the result.
    end();
    return isSeen || "hasSubscribers still blind to the path publish writes";
  });
}

export async function graphChecks(check) {
  const { describeEdges, edgesFrom, edgesTo, getEdges } = await import("/client/edges.js");
  const edges = getEdges();
  // Gives the first edge between two objects. Where one drives several parameters of the other, as
  // fx does with scBound, `targetsOf` shows them all.
  const find = (from, to) => edges.find((edge) => edge.from.uid === from && edge.to.uid === to);

  await check(
    "the graph is built from the score, with nothing playing",
    () => edges.length >= 6 || `only ${edges.length} edges: ${JSON.stringify(describeEdges())}`,
  );
  await check("a follow() binding is a signal edge carrying its range", () => {
    const edge = find("fx", "sBound");
    if (!edge) return `no fx→sBound edge; have ${JSON.stringify(describeEdges())}`;
    const isRight =
      edge.kind === "signal" && edge.to.param === "freq" && String(edge.map?.range) === "90,2000";
    return isRight || JSON.stringify(edge);
  });
  await check("one source driving several targets is several edges", () => {
    const targets = targetsOf(edgesFrom("fx"));
    // scBound counts twice, once for each axis. Further targets do no harm.
    const missing = ["sBound.freq", "sCurve.freq", "scBound.sx", "scBound.sy"].filter(
      (target) => !targets.includes(target),
    );
    return missing.length === 0 || `fx no longer drives ${JSON.stringify(missing)}`;
  });
  await check("trig:<uid> is a trigger edge, distinct from a signal edge", () => {
    const edge = find("mover", "sTrig");
    // `map` has to be null itself; undefined would fail.
    return (edge?.kind === "trigger" && edge.map === null) || "no mover→sTrig trigger edge";
  });
  await check("an OSC-sourced binding is an address, never a uid", () => {
    // Searched by address, since `find` compares uids and this source has none.
    const edge = edges.find(({ from }) => from.address === "/pedal/1");
    return (edge?.to.uid === "sOsc" && edge.from.uid === undefined) || "no /pedal/1 edge";
  });
  await check("edgesTo reads the graph backwards", () => {
    const into = edgesTo("sBound");
    // Exactly one source is expected, so a second one given to sBound in the score would fail this
    // test.
    return (into.length === 1 && into[0].from.uid === "fx") || JSON.stringify(into);
  });
}
