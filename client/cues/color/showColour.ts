import type { Stage } from "../../animation/stage.ts";
import type { Hsl } from "./hsl.ts";
import { applyColor } from "./paint.ts";

/** Paints the element and tells the world. `t` is how far the run has come, `name` what performers read its hue as. */
export function showColour(stage: Stage, colour: Hsl, target: string, t: number, name: string): void {
  const { element, cfg, report, send } = stage;
  applyColor(element, colour, target);
  const shares = { hNorm: colour.h / 360, sNorm: colour.s / 100, lNorm: colour.l / 100 };
  report(t, shares);
  send(() => {
    const addr = cfg.oscAddr && { addr: cfg.oscAddr };
    return {
      message: { type: "osc_color", uid: cfg.uid, ...colour, ...shares, timestamp: Date.now(), ...addr },
      text: `${name}:${colour.h.toFixed(0)}`,
    };
  });
}
