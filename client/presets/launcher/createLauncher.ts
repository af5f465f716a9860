import type { Scope } from "../../core/scope.ts";
import { padPresets } from "../controlXYPresets.ts";
import { makeLauncherBar } from "./launcherBar.ts";
import type { LauncherSize } from "./launcherRules.ts";
import { BAR_WIDTH, layLauncher } from "./layLauncher.ts";

export interface LauncherOptions extends LauncherSize {
  /** Of the pad. */
  readonly uid: string;
  /** What confines its handles. */
  readonly bounds: Element;
}

/** The bar under a pad, by which its presets are kept and recalled. It goes with the scope. */
export function createLauncher({ uid, bounds, ...size }: LauncherOptions, scope: Scope): void {
  layLauncher(
    makeLauncherBar(padPresets, uid, { ...size, width: BAR_WIDTH }, scope),
    {
      uid,
      element: bounds,
      classes: { button: "controlxy-hideshow", circle: "controlxy-hideshow-circle" },
      edges: () => [bounds.getBoundingClientRect()],
      opensByItself: true,
    },
    scope,
  );
}
