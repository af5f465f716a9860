/**
 * Checks that this score's connections do what its sections say. Open the score, then in the browser's console:
 *
 *   const { run } = await import("/scores/demo-connections/assert.js"); await run();
 */
import { animationChecks, pictureChecks, signalChecks, triggerChecks } from "./checks/driving.js";
import { letSourcesGo, scoreRoot } from "./checks/fixture.js";
import { graphChecks, namespaceChecks, referenceChecks } from "./checks/graph.js";
import { folderChecks, handChecks, playheadChecks, rescanChecks } from "./checks/sources.js";

const results = [];

/** Runs every check, one after the other, and answers how each went. */
export async function run() {
  results.length = 0;
  const { assignCues } = await import("/client/cueDispatcher.js");
  const { animationAssign } = await import("/client/animation.js");
  await import("/client/paramBus.js");
  await import("/client/paramBinding.js");

  // The score of a tab that was never in front has been waiting for its first frame, without its cues.
  if (!window.cues?.length) {
    const root = scoreRoot();
    animationAssign?.(root);
    window.cues ??= [];
    await assignCues(root, window.cues);
  }
  window.evaluateCueIntersections = true;
  window.isSeeking = false;
  window.suppressCueTriggers = false;

  await import("/client/edges.js");
  for (const group of [
    signalChecks,
    triggerChecks,
    pictureChecks,
    animationChecks,
    referenceChecks,
    namespaceChecks,
    graphChecks,
    rescanChecks,
    playheadChecks,
    folderChecks,
    handChecks,
  ]) {
    await group(check);
  }

  letSourcesGo();
  try {
    window.stopAllSynths?.();
  } catch {}

  const count = (status) => results.filter((result) => result.status === status).length;
  const summary = {
    pass: count("pass"),
    FAIL: count("FAIL"),
    knownBroken: count("known-broken"),
    FIXED: count("FIXED"),
  };
  console.table(results);
  console.log("[control-plane fixture]", JSON.stringify(summary));
  window.__controlPlaneChecks = { summary, results };
  return { summary, results };
}

/**
 * Runs one test and notes how it went. A test answers true, or says what is wrong. One marked `knownBroken` shows
 * a fault that is still there; once it fails, the fault is gone.
 */
async function check(name, test, { knownBroken = false } = {}) {
  const problem = await findProblem(test);
  const hasPassed = problem === null;
  const status = hasPassed ? (knownBroken ? "known-broken" : "pass") : knownBroken ? "FIXED" : "FAIL";
  results.push({ status, name, detail: hasPassed ? "" : `fail: ${problem}` });
}

/** Null when the test has passed. */
async function findProblem(test) {
  try {
    const answer = await test();
    if (answer === true) return null;
    return answer === false ? "returned false" : String(answer);
  } catch (error) {
    return `threw ${error?.message || error}`;
  }
}
