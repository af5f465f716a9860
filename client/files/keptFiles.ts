import { isLineLost } from "../core/lostLine.ts";
import { isConnected } from "../core/room.ts";
import { onProject } from "../state/projectLife.ts";
import { fetchFresh } from "./pageFiles.ts";
import { reachFile } from "./projectFiles.ts";

/**
 * Whatever has been read of the open project stays on this device, and is shown without a network, too. While there is
 * one, the server is asked each time whether the file has changed.
 */
interface KeptAnswer {
  readonly status: number;
  readonly body: Blob;
  /** The address under which the page shows it as a picture or a film, once it has done so. */
  shownAt?: string;
}

/** Bytes of one file, and of all, that are fetched before anybody needs them. */
const MOST_OF_ONE = 30 * 2 ** 20;
const MOST_AHEAD = 150 * 2 ** 20;

const kept = new Map<string, KeptAnswer>();
let bytesAhead = 0;

const keyOf = (address: string): string => new URL(address, document.baseURI).href;

/** The file as it is now; without a network, as it was when it was read last. */
export async function fetchToShow(address: string): Promise<Response> {
  const known = kept.get(keyOf(address));
  if (!known) return keep(address, await fetchFresh(address));
  if (isLineLost()) return answerOf(known);
  try {
    const response = await fetchWhileOnline(address);
    // A server that is just being started has no answer yet.
    if (response.status < 500) return await keep(address, response);
  } catch {
    // The network is gone.
  }
  return answerOf(known);
}

/** Fetches a file that will be needed, unless it is large. Answers whether there is one. */
export async function fetchAhead(address: string, signal: AbortSignal): Promise<boolean> {
  const known = kept.get(keyOf(address));
  if (known) return known.status === 200;
  const response = await fetchFresh(address, signal);
  const bytes = Number(response.headers.get("Content-Length"));
  if (bytes > MOST_OF_ONE || bytesAhead + bytes > MOST_AHEAD) {
    await response.body?.cancel();
    return true;
  }
  bytesAhead += bytes;
  return (await keep(address, response)).ok;
}

/** Where a picture or a film can be shown from: a folder on this machine, the server, or what is kept of it. */
export async function addressToShow(address: string): Promise<string> {
  const reached = await reachFile(address);
  const known = kept.get(keyOf(reached));
  if (known?.status !== 200 || (await doesServerAnswer())) return reached;
  known.shownAt ??= URL.createObjectURL(known.body);
  return known.shownAt;
}

let asking: Promise<boolean> | null = null;

/** Whether the server answers, asked once for many pictures of one page. */
function doesServerAnswer(): Promise<boolean> {
  if (isLineLost()) return Promise.resolve(false);
  asking ??= fetchWhileOnline("/config")
    .then(
      () => true,
      () => false,
    )
    .finally(() => {
      asking = null;
    });
  return asking;
}

const LOOK_MS = 500;

/** Fetches a file, and gives up if a network that has died without a word leaves the answer open. */
async function fetchWhileOnline(address: string): Promise<Response> {
  const attempt = new AbortController();
  const looking = setInterval(() => {
    if (isLineLost() || !isConnected()) attempt.abort();
  }, LOOK_MS);
  try {
    return await fetchFresh(address, attempt.signal);
  } finally {
    clearInterval(looking);
  }
}

async function keep(address: string, response: Response): Promise<Response> {
  const { ok, status } = response;
  if (!ok && status !== 404) return response;
  // Firefox says 206 also of a whole film that it holds since somebody has looked at its first part.
  const answer = { status: ok ? 200 : status, body: await response.blob() };
  forget(keyOf(address));
  kept.set(keyOf(address), answer);
  return answerOf(answer);
}

const answerOf = ({ status, body }: KeptAnswer): Response => new Response(body, { status });

function forget(key: string): void {
  const shownAt = kept.get(key)?.shownAt;
  if (shownAt) URL.revokeObjectURL(shownAt);
  kept.delete(key);
}

onProject("opening", () => {
  for (const key of kept.keys()) forget(key);
  bytesAhead = 0;
});
