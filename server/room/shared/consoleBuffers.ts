import type { MessageFields } from "../../../common/messages.ts";
import { type Arrival, type Company, type Member, tellOfLimit } from "../people/company.ts";
import { RoomMemory } from "./roomMemory.ts";

interface StoredBuffer {
  readonly project: string;
  readonly clientName: string;
  readonly text: MessageFields<"livecode_buffer_list">["buffers"][string];
  /** Two windows of one browser share a name: the buffer lives as long as one of them is here. */
  readonly writers: Set<Member>;
}

export type ConsoleBuffers = ReturnType<typeof keepConsoleBuffers>;

/** What each performer has in the live console. Memory only. */
export function keepConsoleBuffers(company: Company) {
  const buffers = new RoomMemory<StoredBuffer>(({ text }) => text);

  return {
    update({ message, from }: Arrival<"livecode_buffer_update">): void {
      const { project = "unknown", clientName, content, clientColor } = message;
      const place = JSON.stringify([project, clientName]);
      const text = { content, clientColor, updatedAt: Date.now() };
      const writers = buffers.get(place)?.writers ?? new Set();
      const buffer = { project, clientName, text, writers: writers.add(from) };
      if (!buffers.set(place, buffer, from.line.device))
        tellOfLimit(from, "So much is written in consoles here that who joins now does not see all of it.");
      company.tellOthers(from, "livecode_buffer_update", { clientName, ...text });
    },

    list(project: string): MessageFields<"livecode_buffer_list"> {
      const ofProject = [...buffers].filter(([, buffer]) => buffer.project === project);
      return { buffers: Object.fromEntries(ofProject.map(([, { clientName, text }]) => [clientName, text])) };
    },

    /** A member left, or gave up this name: the buffers that only it wrote go. */
    release(member: Member, name?: string): void {
      for (const [place, { clientName, writers }] of buffers) {
        if (name !== undefined && clientName !== name) continue;
        if (!writers.delete(member) || writers.size > 0) continue;
        buffers.delete(place);
        company.tellOthers(member, "livecode_buffer_clear", { clientName });
      }
    },
  };
}
