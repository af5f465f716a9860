import { showPagePart } from "../../ui/pageParts.ts";

/** The view is only loaded when somebody asks for it. */
export function initConnectionsButton(): void {
  document.getElementById("connections-button")?.addEventListener("click", async () => {
    const { toggleConnectionsView } = await import("./connectionsView.ts");
    toggleConnectionsView();
  });
  showPagePart("connections");
}
