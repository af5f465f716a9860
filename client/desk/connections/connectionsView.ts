import { getEdges } from "../../control/edges.ts";
import { getUnresolvedRefs } from "../../control/refs.ts";
import { watchLayout } from "../../core/frame.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { pageView } from "../../state/pageView.ts";
import { drawingScope } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { pausePlayback, startPlayback } from "../../transport/playback.ts";
import { holdFocus } from "../../ui/dialogFocus.ts";
import { element } from "../../ui/element.ts";
import { makeConnectionLines } from "./connectionsViewLines.ts";
import { makeConnectionList } from "./connectionsViewList.ts";

/** Shows what drives what in the open score, as lines over it and as a list. Playback waits meanwhile. */
let view: Scope | null = null;

/** The room stops a moment after this page, and the page then goes where the room is. In ms of score time. */
const SETTLING_MS = 1000;

export function toggleConnectionsView(): void {
  if (view) view.dispose();
  else view = openView();
}

function openView(): Scope {
  const scope = drawingScope()?.child() ?? makeScope();
  const edges = getEdges();
  // A page covers the score, and the lines with it.
  const inSight = pageView.pageState.mode === "page" ? "#singlePage-container" : "#scoreContainer";
  const lines = makeConnectionLines(edges.filter(({ el }) => el.closest(inSight)));
  const list = makeConnectionList(edges, getUnresolvedRefs(), lines.pick, scope.dispose);
  const layer = element("div", { id: "connections-view" }, lines.node, list);
  document.body.append(layer);
  scope.add(() => {
    layer.remove();
    view = null;
  });
  scope.add(watchLayout(lines.look));
  scope.add(holdPlayback());
  scope.add(holdFocus(list, scope.dispose));
  return scope;
}

/** The answer lets playback go on, unless somebody has moved the playhead meanwhile. */
function holdPlayback(): () => void {
  if (!transport.isPlaying) return () => {};
  pausePlayback();
  const { elapsedTime } = transport;
  return () => {
    const moved = Math.abs(transport.elapsedTime - elapsedTime);
    if (!transport.isPlaying && moved < SETTLING_MS) startPlayback();
  };
}
