/** Whether a text can name a project: it becomes a folder's name beside the folder "shared", so it may lead nowhere else. */
export function isProjectName(name: unknown): name is string {
  return (
    typeof name === "string" && /^(?!\.)[^/\\\p{Cc}]{1,200}$/u.test(name) && name.toLowerCase() !== "shared"
  );
}
