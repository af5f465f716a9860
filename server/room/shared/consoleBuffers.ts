import type { MessageFields } from "../../../common/messages.ts";
import { hasRoomFor } from "../../hasRoomFor.ts";
import type { Arrival, Company, Member } from "../people/company.ts";

/** Of projects, and of buffers in each. */
const MOST = 200;

interface StoredBuffer {
  readonly text: MessageFields<"livecode_buffer_list">["buffers"][string];
  /** Two windows of one browser share a name: the buffer lives as long as one of them is here. */
  readonly writers: Set<Member>;
}

export type ConsoleBuffers = ReturnType<typeof keepConsoleBuffers>;

/** What each performer has in the live console. Memory only. */
export function keepConsoleBuffers(company: Company) {
  /** By project, then by client name. */
  const projects = new Map<string, Map<string, StoredBuffer>>();

  return {
    update({ message, from }: Arrival<"livecode_buffer_update">): void {
      const { project = "unknown", clientName, content, clientColor } = message;
      const buffers = projects.get(project) ?? new Map<string, StoredBuffer>();
      if (!hasRoomFor(projects, project, MOST) || !hasRoomFor(buffers, clientName, MOST)) return;
      projects.set(project, buffers);
      const text = { content, clientColor, updatedAt: Date.now() };
      const writers = buffers.get(clientName)?.writers ?? new Set();
      buffers.set(clientName, { text, writers: writers.add(from) });
      company.tellOthers(from, "livecode_buffer_update", { clientName, ...text });
    },

    list(project: string): MessageFields<"livecode_buffer_list"> {
      const buffers = [...(projects.get(project) ?? [])];
      return { buffers: Object.fromEntries(buffers.map(([name, { text }]) => [name, text])) };
    },

    /** A member left, or gave up this name: the buffers that only it wrote go. */
    release(member: Member, name?: string): void {
      for (const [project, buffers] of projects) {
        for (const [clientName, { writers }] of buffers) {
          if (name !== undefined && clientName !== name) continue;
          if (!writers.delete(member) || writers.size > 0) continue;
          buffers.delete(clientName);
          company.tellOthers(member, "livecode_buffer_clear", { clientName });
        }
        if (buffers.size === 0) projects.delete(project);
      }
    },
  };
}
