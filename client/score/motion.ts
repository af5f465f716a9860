import { CARRIAGE } from "./authoredParent.ts";

interface MotionTests {
  /** Whether an animation is at work on the element, or on something around it. */
  around(element: Element): boolean;
  /** Whether one is at work on something inside it. */
  within(element: Element): boolean;
}

let tests: MotionTests = { around: () => false, within: () => false };

/** Lets animations say what they carry away from where it was drawn. */
export function setMotionTests(next: MotionTests): void {
  tests = next;
}

/** Whether an animation moves the element: its box tells where it is just now, and not where it was drawn. */
export function isInMotion(element: Element): boolean {
  return tests.around(element);
}

/** Whether an animation moves something in the element: its box grows and shrinks by that. */
export function holdsMotion(element: Element): boolean {
  return element.childElementCount > 0 && tests.within(element);
}

/** What moves a part of the drawing, but not by hand. */
export const MOVERS = `.${CARRIAGE}, [class^="velmora-anim"]:not(.velmora-anim-drag)`;

/** Measures an element with all that is in it where it was drawn. */
export function measureAtRest<Measured>(element: Element, measure: () => Measured): Measured {
  const moved = [...element.querySelectorAll<SVGElement>(MOVERS)].map((mover) => ({
    mover,
    written: mover.getAttribute("transform"),
    styled: mover.style.transform,
  }));
  for (const { mover } of moved) {
    mover.removeAttribute("transform");
    mover.style.transform = "none";
  }
  try {
    return measure();
  } finally {
    for (const { mover, written, styled } of moved) {
      if (written !== null) mover.setAttribute("transform", written);
      mover.style.transform = styled;
    }
  }
}
