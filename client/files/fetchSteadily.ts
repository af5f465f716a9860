const SILENCE_MS = 5000;

/** Fetches a file, and gives up once nothing more of it comes: of a line that has died, browsers find out after minutes. */
export async function fetchSteadily(address: string, request: RequestInit = {}): Promise<Response> {
  const waiting = new AbortController();
  let silence: ReturnType<typeof setTimeout> | undefined;
  const wait = () => {
    clearTimeout(silence);
    silence = setTimeout(() => waiting.abort(), SILENCE_MS);
  };
  try {
    wait();
    const answer = await fetch(address, { ...request, signal: waiting.signal });
    const pieces: Uint8Array<ArrayBuffer>[] = [];
    const reader = answer.body?.getReader();
    for (let next = await reader?.read(); next?.value; next = await reader?.read()) {
      pieces.push(next.value);
      wait();
    }
    return new Response(new Blob(pieces), answer);
  } finally {
    clearTimeout(silence);
  }
}
