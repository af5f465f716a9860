/** Whether a text can name a project: it becomes a folder's name beside the folder "shared", so it may lead nowhere else. */
export function isProjectName(name: unknown): name is string {
  return (
    typeof name === "string" && /^(?!\.)[^/\\\p{Cc}]{1,200}$/u.test(name) && name.toLowerCase() !== "shared"
  );
}

/** What a page says that has no project open, where a message or an address needs a name. */
export const NO_PROJECT = "unknown_project";

/**
 * Why a new project, or a file or folder in one, cannot have a name; null when it can. Projects travel, so what one
 * system refuses none takes. What is there keeps its name.
 */
export function whyNoNewName(name: string): string | null {
  const [sign] = /[<>:"|?*]/.exec(name) ?? [];
  if (sign) return `Windows knows no names with ${sign} in them. Leave it out.`;
  if (/\p{Cc}/u.test(name)) return "A name has no line breaks, and no other signs that nobody can see.";
  if (/^\s|[. ]$/.test(name)) return "A name cannot begin with a blank, or end with a blank or a dot.";
  if (/^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i.test(name))
    return `Windows keeps the name "${name}" for itself.`;
  return null;
}

/** The name of the folder that a disk means which does not tell "Tide" from "tide", or has two spellings of "ü". */
export function nameOnDisk(name: string, folders: readonly string[]): string {
  const plain = (text: string) => text.normalize().toLowerCase();
  return folders.includes(name) ? name : (folders.find((folder) => plain(folder) === plain(name)) ?? name);
}
