import { elementOf, isNear, publishAfter, scaleOf, scoreRoot, wait } from "./fixture.js";

/** What stays as it was when the score is read again, and sections H to J: the playhead, a folder and a hand. */

export async function rescanChecks(check) {
  const { assignCues } = await import("/client/cueDispatcher.js");
  const { animationAssign } = await import("/client/animation.js");
  const { ownedBindingCount } = await import("/client/paramBinding.js");

  await check("re-assigning the score does not stack bindings", async () => {
    const before = ownedBindingCount();
    for (let time = 0; time < 3; time++) {
      animationAssign?.(scoreRoot());
      window.cues = [];
      await assignCues(scoreRoot(), window.cues);
    }
    const after = ownedBindingCount();
    return after === before || `grew from ${before} to ${after} over 3 rescans`;
  });
  await check("the bound scale still tracks its source after the rescans", async () => {
    await publishAfter(25, "o2p", "fx", { t: 0 });
    const transform = scaleOf(elementOf("scBound"));
    return /scale\(\s*0?\.5/.test(transform) || `transform was "${transform}"`;
  });
}

export async function playheadChecks(check) {
  const { get } = await import("/client/paramBus.js");
  const { edgesFrom } = await import("/client/edges.js");
  const { getUnresolvedRefs } = await import("/client/refs.js");

  await check("H: the playhead publishes without any cue declaring it", async () => {
    const before = get("transport.t");
    let t;
    // A word of the room may put the playhead back at that very moment; the next one is a while off.
    for (let attempt = 0; attempt < 100 && !isNear(t, 0.42, 0.02); attempt++) {
      window.playheadX = 0.42 * (window.remoteScoreWidth ?? window.scoreWidth);
      await window.animate?.(performance.now());
      await wait(60);
      t = get("transport.t");
    }
    if (!Number.isFinite(t)) return "transport.t was never published";
    return isNear(t, 0.42, 0.02) || `t was ${t}, expected ~0.42 (before: ${before})`;
  });
  await check("H: transport is not reported as a broken reference", () => {
    const reported = getUnresolvedRefs()
      .map(({ name }) => name)
      .filter((name) => name.startsWith("transport"));
    return reported.length === 0 || `reported: ${JSON.stringify(reported)}`;
  });
  await check("H: a cue can be driven by the playhead alone", () => {
    const edge = edgesFrom("transport").find(({ to }) => to.uid === "hBox");
    return edge?.to.param === "sx" || "no edge from transport to hBox.sx";
  });
}

export async function folderChecks(check) {
  const { edgesTo } = await import("/client/edges.js");

  await check("I: image index: parses as a binding, not a number", () => {
    if (!window.parseCueToAST) return true;
    const index = window
      .parseCueToAST(elementOf("plate").id)
      ?.args.find(({ type }) => type === "index")?.value;
    return index?.type === "signalRef" || `index was ${JSON.stringify(index)}`;
  });
  await check("I: the picture is an edge target like any other", () => {
    const edge = edgesTo("plate").find(({ to }) => to.param === "index");
    return edge?.from.uid === "pick" || `expected pick → plate.index, got ${edge?.from.uid}`;
  });
}

export async function handChecks(check) {
  const { get } = await import("/client/paramBus.js");
  const { handleDragSync, preProcessDrag } = await import("/client/preProcessDrag.js");

  await check("J: a named drag publishes its position, clamped to 0-1", async () => {
    preProcessDrag(scoreRoot());
    const knob = document.querySelector('[data-velmora-uid="knob"]');
    if (!knob) return "no element carries uid knob";
    const [elementId] = [...window._dragRegistry].find(([, { el }]) => el === knob);
    const moveTo = async (x, y) => {
      handleDragSync({ elementId, x, y, project: window.currentProject });
      await wait(40);
    };
    await moveTo(400, 0);
    const a = get("knob.x");
    await moveTo(99999, 99999);
    const [b, by] = [get("knob.x"), get("knob.y")];
    await moveTo(0, 0);
    if (!Number.isFinite(a)) return "knob.x was never published";
    if (!(b > a)) return `moving right did not raise x (${a} → ${b})`;
    return (b <= 1 && by <= 1) || `not clamped: x=${b} y=${by}`;
  });
}
