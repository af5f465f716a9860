/** How the checks find and read what the score holds. */

export const wait = (ms) => new Promise((done) => setTimeout(done, ms));

export const scoreRoot = () => document.querySelector("#scoreContainer svg") ?? document.querySelector("svg");

/** This score keeps its cue texts in ids. */
export const elementOf = (uid) => document.querySelector(`[id*="uid:${uid}"]`);
export const entryOf = (uid) => (window.cues ?? []).find(({ id }) => id.includes(`uid:${uid}`));

export const argumentOf = (args, name) => args?.find(({ type }) => type === name)?.value;
export const cueArgument = (uid, name) => argumentOf(entryOf(uid)?.ast.args, name);

const held = new Set();

/**
 * Sends a signal as its source does, after a pause: the bus drops what comes within 16 ms of the one before. The source
 * itself is held until the end of the checks. Should it have spoken once more all the same, the signal is sent again.
 */
export async function publishAfter(ms, kind, uid, channels) {
  const { publish } = await import("/client/paramBinding.js");
  const hasArrived = () =>
    Object.entries(channels).every(([name, value]) => window.velmoraParamBus.get(`${uid}.${name}`) === value);
  held.add(uid);
  for (let attempt = 0; attempt < 5; attempt++) {
    window.velmoraAnimRegistry[uid]?.cfg._anim?.pause();
    await wait(ms);
    publish(kind, uid, channels);
    if (hasArrived()) return;
  }
}

export function letSourcesGo() {
  for (const uid of held) window.velmoraAnimRegistry[uid]?.cfg._anim?.play();
  held.clear();
}

/** Collects what arrives on some signals for a while, by path. */
export async function listen(paths, ms) {
  const heard = new Map(paths.map((path) => [path, []]));
  const ends = paths.map((path) =>
    window.velmoraParamBus.subscribe(path, (value) => heard.get(path).push(value)),
  );
  await wait(ms);
  for (const end of ends) end();
  return heard;
}

/** The scale that an animation has written, as text; empty without one. */
export function scaleOf(element) {
  const wrapper =
    element._velmoraAnimWrapper ??
    element.parentElement?.closest("g.velmora-anim") ??
    [...element.children].find((child) => child.matches("g.velmora-anim")) ??
    element;
  return wrapper.style.transform;
}

/** Opacity of the picture that hangs in an element's place. */
export function pictureOpacity(element) {
  const picture = element?.nextElementSibling;
  return picture?.classList.contains("velmora-image") ? Number.parseFloat(picture.style.opacity) : Number.NaN;
}

export const isNear = (value, wanted, tolerance = 0.01) => Math.abs(value - wanted) <= tolerance;

/** "uid.param" of each connection's target. */
export const targetsOf = (edges) => edges.map(({ to }) => `${to.uid}.${to.param}`);
