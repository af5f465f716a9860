/** The server said no; the message is its own reason, fit to show, and can be empty. */
export class Refusal extends Error {
  /** The HTTP status of the answer, where that matters. */
  readonly status: number | undefined;

  constructor(message: string, status?: number) {
    super(message);
    this.status = status;
  }
}

/**
 * Asks a JSON route, with a body by POST. A refusal and a server that does not answer are thrown with words
 * that a person can read. The page and its server are built together, so the answer's shape is taken on trust.
 */
export async function askServer<T>(path: string, body?: unknown): Promise<T> {
  const answer = await fetch(path, body === undefined ? {} : jsonPost(body)).catch(() => {
    throw new Error("The server does not answer.");
  });
  const reply = await answer.json().catch(() => {
    if (answer.ok) throw new Error("The server's answer could not be read.");
    return { error: explainProxy(answer.status) };
  });
  if (!answer.ok || reply?.ok === false) throw new Refusal(String(reply?.error ?? ""), answer.status);
  return reply;
}

/** What an answer means that the server has not written itself: empty where that is nothing certain. */
export function explainProxy(status: number): string {
  if (status === 413)
    return "This is larger than the proxy in front of the server lets through. Its settings can allow more.";
  return [502, 503, 504].includes(status) ? "The proxy in front of the server cannot reach it." : "";
}

/** What went wrong, in one line. */
export function reasonOf(error: unknown, untold = "The server refused, and did not say why."): string {
  return (error instanceof Error ? error.message : String(error)) || untold;
}

function jsonPost(body: unknown): RequestInit {
  return { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) };
}
