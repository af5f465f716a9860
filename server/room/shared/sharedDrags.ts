import type { DragPositions } from "../../projects/lists/dragPositions.ts";
import { type Arrival, type Company, tellOfLimit } from "../people/company.ts";
import { RoomMemory } from "./roomMemory.ts";

export type SharedDrags = ReturnType<typeof shareDrags>;

/** Where performers dragged the movable elements of a score. */
export function shareDrags(company: Company, positions: DragPositions) {
  /** When each was last moved, in ms of the server's monotonic clock. */
  const movedAt = new RoomMemory<number>();

  return {
    move({ message: { project, elementId, x, y, at }, from, frame }: Arrival<"drag_position">): void {
      const opened = project ?? from.project;
      const name = `${opened} ${elementId}`;
      const now = performance.now();
      const moved = Math.min(at ?? now, now);
      // Two have let go of it at once, or a line was held up: the later hand counts.
      if (moved < (movedAt.get(name) ?? 0)) return;
      movedAt.set(name, moved, from.line.device);
      if (opened && !positions.put(opened, elementId, { x, y }))
        tellOfLimit(from, "So much has been moved here that who joins later does not see all of it.");
      company.pass(frame, (member) => member !== from);
    },

    async answer({ message: { project }, from }: Arrival<"drag_positions_request">): Promise<void> {
      const placed = await positions.positions(project);
      // While the disk of a project is unplugged, its pages keep what they have.
      if (placed) company.tell(from, "drag_positions_response", { project, positions: placed });
    },

    reset({ message, frame }: Arrival<"drag_positions_reset">): void {
      positions.reset(message.project);
      company.pass(frame);
    },
  };
}
