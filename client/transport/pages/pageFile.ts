import { readDrawingFile } from "../../files/drawingFile.ts";
import { getPagesBase } from "../../files/pageFiles.ts";

/** One page read before its turn, so that it is there at the instant at which everybody turns to it. */
let ahead: { readonly address: string; readonly text: Promise<string> } | null = null;

/** Reads the page again, also when it is at hand: somebody may have saved it since. */
export function readAhead(page: string): void {
  const address = addressOfPage(page);
  const text = readDrawingFile(address);
  const keep = () => {
    ahead = { address, text };
  };
  if (ahead?.address !== address) keep();
  // A reading that fails does not take the place of one that is there.
  text.then(keep, () => {});
}

/** The page as it was read ahead, else as it is now. */
export async function takePage(page: string): Promise<string> {
  const early = ahead?.address === addressOfPage(page) ? ahead.text : null;
  ahead = null;
  return (await early?.catch(() => null)) ?? readPageFile(page);
}

export function readPageFile(page: string): Promise<string> {
  return readDrawingFile(addressOfPage(page));
}

/** The address of a page's file. The name may come from another device: it is one part of a path, whatever it holds. */
export function addressOfPage(page: string): string {
  return `${getPagesBase()}${encodeURIComponent(page)}.svg`;
}
