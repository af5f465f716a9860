import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { CDPSession } from "playwright-core";

/** The browser itself, or one of its pages, as the DevTools protocol offers it. */
export type DevTools = Pick<CDPSession, "send" | "on">;

interface Message {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

/** Speaks with a browser over its two pipes; each message is JSON and ends with a zero character. */
export function openDevTools(
  toBrowser: Writable,
  fromBrowser: Readable,
): { browser: DevTools; page(sessionId: string): DevTools } {
  const waiting = new Map<number, (answer: Message) => void>();
  const listeners = new Map<string, EventEmitter>();
  let lastId = 0;
  let rest = "";

  fromBrowser.setEncoding("utf8");
  fromBrowser.on("data", (text: string) => {
    const messages = (rest + text).split("\0");
    rest = messages.pop() ?? "";
    for (const message of messages) receive(JSON.parse(message));
  });
  fromBrowser.on("close", () => {
    for (const answer of waiting.values()) answer({ error: { message: "the browser has ended" } });
  });
  // A browser that ends while it is spoken to closes the pipe first.
  toBrowser.on("error", () => {});

  function receive(message: Message): void {
    if (message.id === undefined) {
      listeners.get(message.sessionId ?? "")?.emit(message.method ?? "", message.params);
    } else {
      waiting.get(message.id)?.(message);
      waiting.delete(message.id);
    }
  }

  function open(sessionId?: string): DevTools {
    const events = new EventEmitter();
    listeners.set(sessionId ?? "", events);
    const send = (method: string, params: unknown = {}) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        waiting.set(id, ({ error, result }) =>
          error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result),
        );
        toBrowser.write(`${JSON.stringify({ id, sessionId, method, params })}\0`);
      });
    // The protocol's own types say what each command takes and gives.
    return { send, on: events.on.bind(events) } as unknown as DevTools;
  }

  return { browser: open(), page: open };
}
