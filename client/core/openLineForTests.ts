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
        readonly readyState = 1;
        close() {}
        send(text: string) {
          told.push(JSON.parse(text));
        }
      },
    );
    setSocketEnabled(true);
    await vi.waitFor(() => expect(isConnected()).toBe(true), { timeout: 10_000 });
    told.length = 0;
    return () => {
      setSocketEnabled(false);
      vi.unstubAllGlobals();
    };
  });
  return told;
}
