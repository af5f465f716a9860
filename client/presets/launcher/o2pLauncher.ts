/*
 * Puts a bar of preset slots under a group of faders. The faders are looked up first, and a group
 * without any gets no bar. The bar is made from the shared fader presets, then placed by the
 * paths' boxes on screen, and last the group's two end presets are ensured.
 */
import type { Scope } from "../../core/scope.ts";
import { createUtilityPresets, faderPresets } from "../o2pPresets.ts";
import { faderGroups } from "../pathFaders.ts";
import { makeLauncherBar } from "./launcherBar.ts";
import { BAR_WIDTH, layLauncher } from "./layLauncher.ts";

const SIZE = { slots: 6, banks: 3, width: BAR_WIDTH };

/** Lays a launcher under a group of faders, whose presets it keeps. It stays with the group, and goes with its drawing. */
export function createO2PLauncher(groupId: string, scope: Scope): void {
  // Looked up anew at each call, so edges() measures the faders the group has at that moment.
  const faders = () => Object.values(faderGroups[groupId]?.faders ?? {});
  const [first] = faders();
  if (!first) return;
  const bar = makeLauncherBar(faderPresets, groupId, SIZE, scope);
  bar.classList.add("o2p-launcher");
  layLauncher(
    bar,
    {
      uid: groupId,
      element: first.pathEl,
      classes: { button: "o2p-control-bar", circle: "o2p-launcher-circle" },
      // A path whose box has neither width nor height is left out. The others grow by their reach:
      // left 100 and right 300 with a reach of 8 become 92 and 308.
      edges() {
        const boxes = faders().map(({ pathEl, reach }) => ({ box: pathEl.getBoundingClientRect(), reach }));
        return boxes
          .filter(({ box: { width, height } }) => width > 0 || height > 0)
          .map(({ box: { left, right, top, bottom }, reach }) => ({
            left: left - reach(),
            right: right + reach(),
            top: top - reach(),
            bottom: bottom + reach(),
          }));
      },
    },
    scope,
  );
  createUtilityPresets(groupId);
}
