/** Whether a text can name a project: it becomes a folder's name, so it may lead nowhere else. */
export function isProjectName(name: unknown): name is string {
  return (
    typeof name === "string" &&
    name.length >= 1 &&
    name.length <= 200 &&
    !name.startsWith(".") &&
    name !== "shared" &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
    !/[/\\\u0000-\u001f\u007f]/.test(name)
  );
}
