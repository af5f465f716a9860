import { randomSuffix } from "../../common/randomSuffix.ts";
import { makeListeners } from "./listeners.ts";

const RETRY_MS = 2000;
/** A browser goes on for half a minute with an attempt whose first packet was lost. */
const OPENING_MS = 2000;
/** The room speaks four times a second; a connection silent for this long is dead, whatever the browser says. */
const SILENCE_MS = 5000;
/** How long the room may be silent while a long list comes: on a hall's network, all pages ask for it at once. */
const LIST_MS = 60_000;

/** By this the server knows a page that comes back, and lets go of its old connection. */
const PAGE_ID = randomSuffix() + randomSuffix();

/** Where a connection stands, in the order in which it goes on. */
type Line =
  /** The performer plays outside of the room. */
  | { readonly is: "left" }
  /** It is opened again in a while. */
  | { readonly is: "closed" }
  /** The server is asked where its socket is. */
  | { readonly is: "asking" }
  | { readonly is: "opening" }
  | { readonly is: "open"; listsAwaited: number };

/**
 * Keeps a connection to the server for as long as the performer wants one. `hear` takes each of its frames, and
 * `introduce` says in its address what else the server should know of this page.
 */
export function keepConnection(hear: (frame: string) => void, introduce: () => Record<string, string>) {
  const openings = makeListeners("[WS] Opening message failed:");
  let line: Line = { is: "closed" };
  /** Ends a state that lasts for too long. */
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The latest connection; one that has closed stays here until the next attempt. */
  let socket: WebSocket | null = null;
  /** How long the line may be opening, in ms. */
  let patience = OPENING_MS;
  let isReturn = false;
  let framesHeard = 0;

  const isOpen = (): boolean => socket?.readyState === WebSocket.OPEN;

  async function connect(): Promise<void> {
    if (line.is === "left" || line.is === "asking" || isOpen()) return;
    letGo();
    const asking: Line = { is: "asking" };
    line = asking;
    const address = await askForAddress();
    // The performer may have left the room meanwhile.
    if (line !== asking) return;
    try {
      open(new WebSocket(`${address}/?${new URLSearchParams({ page: PAGE_ID, ...introduce() })}`), address);
    } catch (error) {
      line = { is: "closed" };
      console.error(`[WS] Init failed: ${error instanceof Error ? error.message : error}`);
    }
  }

  async function askForAddress(): Promise<string> {
    const scheme = location.protocol === "https:" ? "wss" : "ws";
    try {
      const response = await fetch("/config", { signal: AbortSignal.timeout(RETRY_MS) });
      const { websocketPort } = (await response.json()) as { readonly websocketPort: number };
      return `${scheme}://${location.hostname}:${websocketPort}`;
    } catch {
      patience = OPENING_MS;
      return `${scheme}://${location.host || "127.0.0.1:8001"}`;
    }
  }

  function open(next: WebSocket, address: string): void {
    socket = next;
    line = { is: "opening" };
    endAfter(patience, giveUp);
    next.onopen = () => {
      console.log(`[WS] Connected to ${address}`);
      patience = OPENING_MS;
      line = { is: "open", listsAwaited: 0 };
      listenForSilence();
      openings.tell();
    };
    next.onmessage = ({ data }) => {
      framesHeard++;
      if (typeof data === "string") hear(data);
      listenForSilence();
    };
    next.onerror = (event) => console.error("[WS] Error:", event);
    next.onclose = ({ code }) => {
      console.warn(`[WS] Closed: ${code}`);
      isReturn = false;
      line = { is: "closed" };
      endAfter(RETRY_MS, connect);
    };
  }

  /** Gives up an attempt and gives the next one longer: where the server has told its address, the network is only slow. */
  function giveUp(): void {
    console.warn("[WS] No answer - trying again");
    patience *= 2;
    void connect();
  }

  function listenForSilence(): void {
    // What the room has just said may have had the performer leave.
    if (line.is !== "open") return;
    endAfter(line.listsAwaited > 0 ? LIST_MS : SILENCE_MS, () => {
      console.warn("[WS] The server has fallen silent - reconnecting");
      isReturn = false;
      reconnect();
    });
  }

  function endAfter(ms: number, end: () => void): void {
    clearTimeout(timer);
    timer = setTimeout(end, ms);
  }

  function reconnect(): void {
    letGo();
    void connect();
  }

  /** Ends the present connection without waiting for its farewell: a dead line never answers. */
  function letGo(): void {
    clearTimeout(timer);
    if (!socket) return;
    socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
    socket.close();
    socket = null;
  }

  addEventListener("online", () => {
    console.log("[WS] Network online - attempting reconnection");
    reconnect();
  });
  addEventListener("offline", () => console.log("[WS] Network offline"));

  return {
    connect,
    /** Called on every new connection. */
    onOpen: openings.add,
    isOpen,
    socket: () => socket,
    send: (frame: string) => socket?.send(frame),

    leave(): void {
      letGo();
      line = { is: "left" };
      isReturn = true;
    },
    join(): void {
      if (line.is === "left") line = { is: "closed" };
      void connect();
    },
    hasLeft: () => line.is === "left",
    /** True on the first connection after the performer had left. */
    hasReturned: () => isReturn,

    awaitList(): void {
      if (line.is === "open") line.listsAwaited++;
      listenForSilence();
    },
    noteList(): void {
      if (line.is === "open") line.listsAwaited--;
    },
    /** Null while there can be none: a long list holds them up, or the performer has left. */
    framesHeard(): number | null {
      const isHeldUp = line.is === "open" && line.listsAwaited > 0;
      return line.is === "left" || isHeldUp ? null : framesHeard;
    },
  };
}
