import { type DragPosition, dragPositionsFile } from "./contributionFiles.ts";
import { openDated, replaceDated, setDated, valuesIn } from "./dated.ts";
import type { ListSurroundings } from "./listSurroundings.ts";

/** Where performers dragged the movable elements of each score. A project that the server does not hold is passed over. */
export interface DragPositions {
  /** False when the project keeps too many already. */
  put(project: string, elementId: string, position: DragPosition): boolean;
  reset(project: string): void;
  /** Element id → position; undefined for a project that is not there. */
  positions(project: string): Promise<Readonly<Record<string, DragPosition>> | undefined>;
}

export function openDragPositions(around: ListSurroundings) {
  const { projects, broadcast } = around;
  const read = (project: string) => Object.fromEntries(valuesIn(store.entries(project)));
  const store = openDated(dragPositionsFile, around, (project) =>
    broadcast(JSON.stringify({ type: "drag_positions_response", project, positions: read(project) })),
  );
  const change = (project: string, work: () => unknown) => {
    projects
      .use(project, [store], work)
      .catch((error) => console.error(`[${store.fileName}] ${project}:`, error));
  };
  const drags: DragPositions = {
    put(project, elementId, value) {
      const hasRoom = () => store.hasRoomFor(project, [[elementId, { updatedAt: 0, value }]]);
      change(project, () => hasRoom() && setDated(store, project, elementId, value));
      return hasRoom();
    },
    reset: (project) => change(project, () => replaceDated(store, project, new Map())),
    positions: (project) => projects.use(project, [store], () => read(project)),
  };
  return { ...drags, stores: [store] };
}
