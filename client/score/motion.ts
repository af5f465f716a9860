let test: (element: Element) => boolean = () => false;

/** Lets animations say what they carry away from where it was drawn. */
export function setMotionTest(next: (element: Element) => boolean): void {
  test = next;
}

/** Whether an animation is at work on the element, or on something around it. */
export function isInMotion(element: Element): boolean {
  return test(element);
}
