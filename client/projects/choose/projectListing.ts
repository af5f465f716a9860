import { askServer } from "../../core/askServer.ts";

export interface ListedProject {
  readonly name: string;
  readonly title?: string;
  /** What it is about, in a line. */
  readonly description?: string;
  readonly category?: string;
  /** Why it cannot be opened now. */
  readonly problem?: string;
}

const DEMO_CATEGORY_ORDER = [
  "Animation",
  "Sound & space",
  "Control & I/O",
  "Structure & navigation",
  "Text & video",
  "Other",
];

/** For demos whose own preferences name no category. */
const DEMO_CATEGORY_FALLBACK: Readonly<Record<string, string>> = {
  "demo-external-js": "Control & I/O",
  "demo-midi-send": "Control & I/O",
  "demo-osc-send": "Control & I/O",
  "demo-spatial-quad": "Sound & space",
  "demo-spatial-dome-8ch": "Sound & space",
  "demo-spatial-dome-24ch": "Sound & space",
};

export async function fetchProjects(): Promise<ListedProject[]> {
  let listing: unknown;
  try {
    listing = await askServer("/api/projects");
  } catch (error) {
    throw new Error("Failed to fetch projects", { cause: error });
  }
  if (!Array.isArray(listing)) throw new Error("Failed to fetch projects");
  return listing.map(readEntry);
}

/** An entry is a bare name or a record. */
export function readEntry(entry: unknown): ListedProject {
  if (typeof entry !== "object" || entry === null) return { name: String(entry) };
  const { name, title, description, category, problem } = entry as Record<string, unknown>;
  const text = (value: unknown) => (typeof value === "string" && value ? value : undefined);
  return {
    name: text(name) ?? text(title) ?? String(entry),
    title: text(title),
    description: text(description),
    category: text(category),
    problem: text(problem),
  };
}

export function isDemo(name: string): boolean {
  return name.startsWith("demo-");
}

/** The demos under their categories, in the order of the menu. */
export function groupDemos(listing: readonly ListedProject[]): [category: string, demos: ListedProject[]][] {
  const groups = new Map<string, ListedProject[]>(DEMO_CATEGORY_ORDER.map((category) => [category, []]));
  const demos = listing
    .filter(({ name }) => isDemo(name))
    .sort((one, other) => one.name.localeCompare(other.name));
  for (const demo of demos) {
    const category = demo.category ?? DEMO_CATEGORY_FALLBACK[demo.name] ?? "Other";
    groups.set(category, [...(groups.get(category) ?? []), demo]);
  }
  return [...groups].filter(([, group]) => group.length > 0);
}

/** The listing's own projects that are not among the recent ones, by name. */
export function otherProjects(listing: readonly ListedProject[], recent: readonly string[]): string[] {
  return listing
    .map(({ name }) => name)
    .filter((name) => !isDemo(name) && !recent.includes(name))
    .sort();
}
