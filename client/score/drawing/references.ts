/** A text in a drawing that refers to elements by their ids: a fill, a clone's original, an animation's start. */
export interface Reference {
  readonly ids: readonly string[];
  rename(newIds: ReadonlyMap<string, string>): void;
}

type Rename = (id: string) => string;

/** Where drawing programs write "url(#…)". To read every attribute of a large score takes longer than to parse it. */
const PAINTED = [
  "fill",
  "stroke",
  "clip-path",
  "mask",
  "filter",
  "marker",
  "marker-start",
  "marker-mid",
  "marker-end",
  "style",
  "from",
  "to",
  "values",
].map((attribute) => `[${attribute}*="url("]`);
const REFERRING = ['[*|href^="#"]', "[begin]", "[end]", "style", ...PAINTED].join();

/** All that refers to an id in the element and inside it. */
export function referencesIn(root: Element): Reference[] {
  const elements = [...root.querySelectorAll(REFERRING)];
  return (root.matches(REFERRING) ? [root, ...elements] : elements).flatMap((element) => {
    const references = [...element.attributes].flatMap(attributeAsReference);
    return element.localName === "style" ? [...references, rulesAsReference(element)] : references;
  });
}

export function attributeAsReference(attribute: Attr): Reference | [] {
  const read = readerOf(attribute.localName);
  const ids = idsIn(attribute.value, read);
  if (ids.length === 0) return [];
  return {
    ids,
    rename(newIds) {
      const renamed = read(attribute.value, renameBy(newIds));
      if (renamed !== attribute.value) attribute.value = renamed;
    },
  };
}

/** A rule for "#knob" needs no new name by itself, but follows one that the knob gets. */
function rulesAsReference(style: Element): Reference {
  const rules = () => style.textContent ?? "";
  return {
    ids: idsIn(rules(), inStyles),
    rename(newIds) {
      const rename = renameBy(newIds);
      style.textContent = inStyles(rules(), rename).replaceAll(
        /#([\w-]+)(?=[^{}]*\{)/g,
        (_, id) => `#${rename(id)}`,
      );
    },
  };
}

function readerOf(attribute: string): (text: string, rename: Rename) => string {
  if (attribute === "href") return inAddress;
  return attribute === "begin" || attribute === "end" ? inTimes : inStyles;
}

const inAddress = (text: string, rename: Rename) =>
  text.startsWith("#") ? `#${rename(text.slice(1))}` : text;

/** As in "knob.click; intro.end+1s". */
const inTimes = (text: string, rename: Rename) => text.replaceAll(/[^\s;.]+(?=\.[a-z])/gi, rename);

const inStyles = (text: string, rename: Rename) =>
  text.includes("url(")
    ? text.replaceAll(
        /url\(\s*(["']?)#(.*?)\1\s*\)/g,
        (_, quote, id) => `url(${quote}#${rename(id)}${quote})`,
      )
    : text;

function idsIn(text: string, read: (text: string, rename: Rename) => string): string[] {
  const ids: string[] = [];
  read(text, (id) => {
    ids.push(plain(id));
    return id;
  });
  return ids;
}

function renameBy(newIds: ReadonlyMap<string, string>): Rename {
  return (id) => newIds.get(plain(id)) ?? id;
}

/** An id with blanks or umlauts may be referred to with percent signs. */
function plain(id: string): string {
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}
