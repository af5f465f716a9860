/*
 * Keeps one overlay per stage while it sends values: the first text creates it, later ones update
 * it, and null removes it until the next text.
 */
import { oscPacketOf } from "../../common/oscPacket.ts";
import { elementNear } from "../score/elementNear.ts";
import { createOscOverlay, type OscOverlay } from "../score/oscOverlay.ts";
import { onValueSent, type Stage } from "./stage.ts";

/** Shows beside an animation where it sends its values, from the first one to the end of its run. */
const overlays = new WeakMap<Stage, OscOverlay>();

onValueSent((stage, text, message) => {
  const { element, cfg, life } = stage;
  // A value after the run's end must not create an overlay.
  if (!cfg.valueAt || life.signal.aborted) return;
  let overlay = overlays.get(stage);
  if (text === null) {
    overlay?.destroy();
    overlays.delete(stage);
    return;
  }
  if (!overlay) {
    // A path that isn't found leaves the overlay at the element itself.
    const path = cfg.valueAt === "path" && cfg.path ? elementNear(element, cfg.path) : null;
    overlay = createOscOverlay({
      anchorEl: path ?? element,
      label: (message && oscPacketOf(message)?.address) ?? cfg.oscAddr ?? cfg.uid,
      anchorMode: cfg.valueAt === "center" ? "center" : "bbox",
    });
    overlays.set(stage, overlay);
    life.add(overlay.destroy);
  }
  overlay.update(text);
});
