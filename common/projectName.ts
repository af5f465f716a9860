/** Whether a text can name a project: it becomes a folder's name beside the folder "shared", so it may lead nowhere else. */
export function isProjectName(name: unknown): name is string {
  return (
    typeof name === "string" && /^(?!\.)[^/\\\p{Cc}]{1,200}$/u.test(name) && name.toLowerCase() !== "shared"
  );
}

/** What a page says that has no project open, where a message or an address needs a name. */
export const NO_PROJECT = "unknown_project";
