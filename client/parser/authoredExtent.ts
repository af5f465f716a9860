/** Layers that hold many elements and are nobody's extent. */
const LAYERS: ReadonlySet<string> = new Set(["layer1", "velmora-audio-objects-svg-group"]);

/** What the page draws of a sound beside its element. */
const PICTURE = /^velmora-(?:waveform|scope)$/;

/** A larger group is a layer or a figure, not a cue with its extent. */
const MOST_CHILDREN = 6;

/** True for a small group in which a composer has drawn a line or a path beside the cue element as its extent. */
export function isAuthoredExtentGroup(parent: Element | null | undefined, el: Element): boolean {
  if (parent?.tagName.toLowerCase() !== "g" || LAYERS.has(parent.id)) return false;
  const children = [...parent.children].filter((child) => !PICTURE.test(child.getAttribute("class") ?? ""));
  if (children.length > MOST_CHILDREN) return false;
  return children.some((child) => child !== el && /^(?:line|path)$/i.test(child.tagName));
}
