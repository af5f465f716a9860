/** How long the file is kept for the browser, in ms: it reads a large one only after it has asked where that goes. */
const READING_MS = 60_000;

/** Gives a file to whoever is at the page: it comes with their downloads. */
export function saveFile(name: string, content: Blob): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), READING_MS);
}
