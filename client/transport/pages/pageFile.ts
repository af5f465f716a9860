import { fetchFresh, getPagesBase } from "../../score/pageFiles.ts";

/** One page read before its turn, so that it is there at the instant at which everybody turns to it. */
let ahead: { readonly address: string; readonly text: Promise<string> } | null = null;

/** Reads the page again, also when it is at hand: somebody may have saved it since. */
export function readAhead(page: string): void {
  const address = addressOf(page);
  const text = fetchText(address);
  const keep = () => {
    ahead = { address, text };
  };
  if (ahead?.address !== address) keep();
  // A reading that fails does not take the place of one that is there.
  text.then(keep, () => {});
}

export async function readPage(page: string): Promise<string> {
  const address = addressOf(page);
  const early = ahead?.address === address ? ahead.text : null;
  ahead = null;
  return (await early?.catch(() => null)) ?? fetchText(address);
}

/** A name from another device is one part of a path, whatever it holds. */
function addressOf(page: string): string {
  return `${getPagesBase()}${encodeURIComponent(page)}.svg`;
}

async function fetchText(address: string): Promise<string> {
  const response = await fetchFresh(address);
  if (!response.ok) throw new Error(`the server answered ${response.status}`);
  return response.text();
}
