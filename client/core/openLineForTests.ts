import { beforeEach, expect, vi } from "vitest";
import type { AnyMessage } from "../../common/messages.ts";
import { isConnected, setSocketEnabled } from "./room.ts";

/** Gives each test of a file a connection that is open at once. The answer holds what the page says on it. */
export function openLineForTests(): AnyMessage[] {
  const told: AnyMessage[] = [];
  beforeEach(async () => {
    vi.stubGlobal(
      "WebSocket",
      class {
        static readonly OPEN = 1;
        readyState = 1;
        close() {
          this.readyState = 3;
        }
        send(text: string) {
          told.push(JSON.parse(text));
        }
      },
    );
    // The test server would be asked for it, which may be busy.
    const ask = fetch;
    vi.stubGlobal("fetch", (address: RequestInfo | URL, options?: RequestInit) =>
      address === "/config" ? Promise.resolve(Response.json({ websocketPort: 1 })) : ask(address, options),
    );
    setSocketEnabled(true);
    await vi.waitFor(() => expect(isConnected()).toBe(true));
    told.length = 0;
    return () => {
      setSocketEnabled(false);
      vi.unstubAllGlobals();
    };
  });
  return told;
}
