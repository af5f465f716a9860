import { once } from "node:events";
import { connect } from "node:net";

/** A page that sends, and only looks for a word in what arrives: reading every frame, it would be slower than the server. */
export interface CountingPage {
  say(text: string): void;
  hears(word: string): Promise<void>;
  close(): void;
}

export async function openCountingPage(port: number): Promise<CountingPage> {
  const socket = connect(port, "127.0.0.1");
  socket.setNoDelay();
  socket.write(
    [
      "GET / HTTP/1.1",
      `Host: 127.0.0.1:${port}`,
      "Upgrade: websocket",
      "Connection: Upgrade",
      "Sec-WebSocket-Version: 13",
      "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==",
      "\r\n",
    ].join("\r\n"),
  );
  await once(socket, "data");
  // The server closes pages that answer no pings; it takes an answer to none as well.
  const answering = setInterval(() => socket.write(frame(0x8a, "")), 2000);
  let waiting: { word: string; heard: () => void } | null = null;
  let rest = "";
  socket.on("data", (chunk) => {
    if (!waiting) return;
    const text = rest + chunk.toString("latin1");
    // A word can be cut in two.
    rest = text.slice(-waiting.word.length);
    if (text.includes(waiting.word)) waiting.heard();
  });
  return {
    say: (text) => socket.write(frame(0x81, text)),
    hears: (word) =>
      new Promise((resolve) => {
        rest = "";
        waiting = { word, heard: resolve };
      }),
    close() {
      clearInterval(answering);
      socket.destroy();
    },
  };
}

/** A short frame, masked with zeros: its text stays readable. */
function frame(opcode: number, text: string): Buffer {
  const payload = Buffer.from(text);
  const length = payload.length < 126 ? [payload.length] : [126, payload.length >> 8, payload.length & 0xff];
  return Buffer.concat([
    Buffer.from([opcode, 0x80 | (length[0] ?? 0), ...length.slice(1), 0, 0, 0, 0]),
    payload,
  ]);
}
