import { getEdges } from "../../control/edges.ts";
import { getUnresolvedRefs } from "../../control/refs.ts";
import { watchLayout } from "../../core/frame.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { pageView } from "../../state/pageView.ts";
import { drawingScope } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { holdPlayhead, letGo } from "../../transport/jumps/seek.ts";
import { onPlayState } from "../../transport/playState.ts";
import { holdFocus } from "../../ui/dialogFocus.ts";
import { element } from "../../ui/element.ts";
import { makeConnectionLines } from "./connectionsViewLines.ts";
import { makeConnectionList } from "./connectionsViewList.ts";

/** Shows what drives what in the open score, as lines over it and as a list. The others play on meanwhile. */
let view: Scope | null = null;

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
  scope.add(holdScreen());
  scope.add(holdFocus(list, scope.dispose));
  return scope;
}

/** While the room plays, this screen stands still. The answer lets it go to where the room is. */
function holdScreen(): () => void {
  const follow = () => {
    if (transport.isPlaying) holdPlayhead("connections");
    else letGo("connections");
  };
  follow();
  const end = onPlayState(follow);
  return () => {
    end();
    letGo("connections");
  };
}
