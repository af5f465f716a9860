import { createAnimationLoop } from "../../animation/animationLoop.ts";
import { defineElementCue } from "../../animation/elementCue.ts";
import { centreOf, ensureAnimWrapper } from "../../animation/wrappers.ts";

/** `rotate(dur:2)` turns its element about its own middle, `rotate([0, 90, 180])` from angle to angle. */
defineElementCue("cueRotate", "rotate", {
  plan: ({ dur, dir }) => ({ mode: "continuous", dur: Number(dur) || 2, dir: Number(dir) || 1 }),
  begin({ element, resumeAt, cfg, report }, { dur, dir }) {
    const turn = turner(element);
    let angle = (resumeAt ?? 0) * 360;
    const loop = createAnimationLoop({
      dur,
      getSpeed: () => cfg.speedMultiplier,
      onTick(_phase, dt) {
        angle += (dir * 360 * cfg.speedMultiplier * dt) / dur;
        turn(angle);
        const t = (((angle / 360) % 1) + 1) % 1;
        report(t, { angle: t * 360, rad: t * 2 * Math.PI, norm: t });
      },
    });
    loop.start();
    return loop;
  },
  rest: ({ element }) => turner(element)(0),
});

function turner(element: SVGGraphicsElement): (degrees: number) => void {
  const wrapper = ensureAnimWrapper(element, "rotate");
  const centre = centreOf(element);
  if (centre) wrapper.style.transformOrigin = `${centre.x}px ${centre.y}px`;
  return (degrees) => {
    wrapper.style.transform = `rotate(${degrees}deg)`;
  };
}
