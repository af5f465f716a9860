/** Files of a folder on this machine, by paths such as "pages/home.svg" relative to it. */
export async function fileAt(folder: FileSystemDirectoryHandle, path: string): Promise<File> {
  const { parent, name } = await locate(folder, path, { create: false });
  return (await parent.getFileHandle(name)).getFile();
}

/** Replaces or creates the file, and the folders on the way to it. */
export async function writeFileAt(
  folder: FileSystemDirectoryHandle,
  path: string,
  content: string | Blob | Uint8Array<ArrayBuffer>,
): Promise<void> {
  const { parent, name } = await locate(folder, path, { create: true });
  const stream = await (await parent.getFileHandle(name, { create: true })).createWritable();
  // Nothing is in the file until the stream is closed, so a failure leaves it as it was.
  await stream.write(content);
  await stream.close();
}

/** Every file in the folder and below it. */
export async function* filesIn(
  folder: FileSystemDirectoryHandle,
  prefix = "",
): AsyncGenerator<{ path: string; handle: FileSystemFileHandle }> {
  for await (const handle of folder.values()) {
    const path = prefix + handle.name;
    if (handle.kind === "directory") yield* filesIn(handle, `${path}/`);
    else yield { path, handle };
  }
}

async function locate(
  folder: FileSystemDirectoryHandle,
  path: string,
  options: FileSystemGetDirectoryOptions,
) {
  const steps = path.split("/").filter((step) => step !== "");
  const name = steps.pop() ?? "";
  let parent = folder;
  for (const step of steps) parent = await parent.getDirectoryHandle(step, options);
  return { parent, name };
}
