import type { MessageType } from "../../../common/messages.ts";
import { ADDED, WAITING } from "../../limits.ts";
import { NoRoom, type SharedList } from "../../projects/lists/sharedList.ts";
import { type Arrival, type Company, type Frame, tellOfLimit } from "../people/company.ts";

type Kind = "annotation" | "audio_object";

export type ItemList = Pick<SharedList, "put" | "remove" | "membersText" | "damage">;

/** A page that waits for a project's whole list, and the changes that came meanwhile. */
interface Waiting {
  readonly project: string;
  readonly changes: Frame[];
}

export type SharedItems = ReturnType<typeof shareItems>;

/** Stores changes to one kind of item and passes them on to everybody, the sender too: all apply them in one order. */
export function shareItems(company: Company, kind: Kind, list: ItemList) {
  const waiting = new Set<Waiting>();
  /** The ready answers, by the list's members: when a score is opened, the whole room asks for the same one. */
  const responses = new WeakMap<Buffer, Frame>();

  function responseOf(project: string, members: Buffer): Frame {
    const type: MessageType = `${kind}_list_response`;
    const head = Buffer.from(`{"type":"${type}","project":${JSON.stringify(project)},`);
    const response = responses.get(members) ?? Buffer.concat([head, members, Buffer.from("}")]);
    responses.set(members, response);
    return response;
  }

  function passOn(project: string, frame: Frame): void {
    company.pass(frame);
    for (const page of waiting) if (page.project === project) page.changes.push(frame);
  }

  return {
    put({ message, frame, from }: Arrival<`${Kind}_add` | `${Kind}_update`>): void {
      if (list.put(message.project, message.item)) passOn(message.project, frame);
      else tellOfLimit(from, `${new NoRoom().message} What was last written shows on this screen only.`);
    },

    remove({ message, frame }: Arrival<`${Kind}_delete`>): void {
      list.remove(message.project, message.id);
      passOn(message.project, frame);
    },

    /** Sends a list. Reading it takes a while, so what changed since then follows it, or the list would undo that. */
    async answer({ message, from }: Arrival<`${Kind}_list_request`>): Promise<void> {
      const { project, canFetch } = message;
      const page: Waiting = { project, changes: [] };
      waiting.add(page);
      try {
        const members = await list.membersText(project);
        const damage = list.damage(project);
        if (damage) company.tell(from, "disk_notice", { project, text: damage });
        // A project that is not there may be back with its disk: its pages keep what they have, and fetch until it is.
        if (!members || members.length > (canFetch ? ADDED.onLine : WAITING))
          company.tell(from, `${kind}_list_response`, { project, items: [], isLong: true });
        else from.line.send(responseOf(project, members));
        for (const change of page.changes) from.line.send(change);
      } finally {
        waiting.delete(page);
      }
    },
  };
}
