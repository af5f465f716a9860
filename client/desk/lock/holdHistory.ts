/**
 * A swipe from the edge of a phone goes back in the browser, and no page can forbid that. So a locked screen lies on an
 * entry of its own: from there, going back leads to the same page, which comes forward again.
 */
let isHeld = false;
/** Where the address stood when the entry was given up, until the browser is back on the one below. */
let left: { readonly state: unknown; readonly address: string } | null = null;
let ownSteps = 0;

export function holdHistory(): void {
  if (isHeld) return;
  history.pushState(history.state, "");
  isHeld = true;
}

/** After a reload, the page lies on an entry of its own already. */
export function goOnHoldingHistory(): void {
  isHeld = true;
}

export function releaseHistory(): void {
  if (!isHeld) return;
  isHeld = false;
  left = { state: history.state, address: location.href };
  step(-1);
}

function step(by: 1 | -1): void {
  ownSteps++;
  history.go(by);
}

addEventListener(
  "popstate",
  (event) => {
    if (!isHeld && ownSteps === 0) return;
    // It opens nothing.
    event.stopImmediatePropagation();
    if (ownSteps === 0) {
      step(1);
      return;
    }
    ownSteps--;
    // The room may have turned a page meanwhile.
    if (left) history.replaceState(left.state, "", left.address);
    left = null;
  },
  { capture: true },
);
