/**
 * Menus without a mouse: the arrows walk, Enter and Space choose. A menu hangs at the window's right edge and
 * opens to the left, so the left arrow goes in and the right arrow comes back.
 */
export function handleMenuKey(event: KeyboardEvent, trigger: HTMLElement, menu: HTMLElement): void {
  const focused = document.activeElement;
  const isOpen = trigger.getAttribute("aria-expanded") === "true";
  const item = focused instanceof HTMLElement && focused.matches(".velmora-menu-item") ? focused : null;
  // Keys pressed while the focus is elsewhere are not the menu's.
  if (!item && focused !== trigger) return;
  if (!runKey(event.key, { trigger, menu, item, isOpen })) return;
  event.preventDefault();
  event.stopPropagation();
}

interface MenuFocus {
  readonly trigger: HTMLElement;
  readonly menu: HTMLElement;
  readonly item: HTMLElement | null;
  readonly isOpen: boolean;
}

/**
 * Answers whether the key was used; on false the event goes on untouched.
 */
function runKey(key: string, { trigger, menu, item, isOpen }: MenuFocus): boolean {
  switch (key) {
    case "ArrowDown":
    case "ArrowUp":
      if (!isOpen) trigger.click();
      // Walks the list the item stands in, so arrows within a submenu stay there.
      focusNeighbour(item, item?.parentElement ?? menu, key === "ArrowDown" ? 1 : -1);
      return true;
    case "ArrowLeft":
    case "Enter":
    case " ": {
      if (!item) return false;
      const submenu = item.querySelector<HTMLElement>(":scope > .velmora-submenu");
      if (!submenu) {
        if (key === "ArrowLeft") return false;
        item.click();
        // Choosing brings the focus back to the trigger, so the keyboard keeps its place.
        trigger.focus();
        return true;
      }
      if (!item.classList.contains("submenu-open")) item.click();
      focusNeighbour(null, submenu, 1);
      return true;
    }
    case "ArrowRight": {
      // The search starts at the item's parent, since `closest` would otherwise find the item
      // itself. At the top level there is none, and the key is left alone.
      const parent = item?.parentElement?.closest<HTMLElement>(".velmora-menu-item");
      if (!parent) return false;
      parent.classList.remove("submenu-open");
      parent.focus();
      return true;
    }
    default:
      return false;
  }
}

function focusNeighbour(item: HTMLElement | null, list: HTMLElement, step: 1 | -1): void {
  // Items that are not displayed have no `offsetParent` and are skipped.
  const items = [...list.querySelectorAll<HTMLElement>(":scope > .velmora-menu-item:not(.disabled)")].filter(
    (candidate) => candidate.offsetParent !== null,
  );
  // Without an item, down starts before the first and up after the last. Of four, down from index
  // 3 gives (3 + 1 + 4) % 4 = 0. An empty list focuses nothing.
  const from = item ? items.indexOf(item) : step === 1 ? -1 : items.length;
  items[(from + step + items.length) % items.length]?.focus();
}
