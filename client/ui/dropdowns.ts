/*
 * Opens and closes menus by the class `open` on their container and keeps `menuState` in step,
 * which the Escape layer reads. Clicks outside, choices and Escape all end in `closeDropdowns`,
 * which also folds the submenus and announces `velmora:menu-close`. `initDropdowns` sets up the
 * containers that exist when it runs; `initVelmoraDropdown` is published as well, for a container
 * that comes afterwards.
 */
import { publish } from "../core/pageGlobals.ts";
import { menuState } from "../state/menuState.ts";
import { registerEscapeLayer } from "./escape.ts";
import { handleMenuKey } from "./menuKeys.ts";

/**
 * The page's drop-down menus: a container of class "velmora-dropdown" whose direct children are a button and a
 * "velmora-menu". Only one is open at a time. A chosen item is announced on the menu as "velmora:select".
 */
export function initDropdowns(): void {
  for (const container of document.querySelectorAll<HTMLElement>(".velmora-dropdown"))
    initVelmoraDropdown(container);
  document.addEventListener("click", (event) => {
    if (!(event.target instanceof Element && event.target.closest(".velmora-dropdown"))) closeDropdowns();
  });
  registerEscapeLayer({
    id: "menu",
    tier: "popup",
    isActive: () => menuState.__velmoraMenuActive,
    dismiss() {
      // Looked up before closing, since the selector needs the class `open`. The focus returns to
      // the button only if it was in this menu, so a press from elsewhere leaves it alone.
      const trigger = document.querySelector<HTMLElement>(".velmora-dropdown.open > button");
      const isInMenu = trigger?.parentElement?.contains(document.activeElement);
      closeDropdowns();
      if (isInMenu) trigger?.focus();
    },
  });
}

/** Brings one container to life, also one built later. */
export function initVelmoraDropdown(container: HTMLElement): void {
  const trigger = container.querySelector<HTMLElement>(":scope > button");
  const menu = container.querySelector<HTMLElement>(":scope > .velmora-menu");
  if (!trigger || !menu) return;

  trigger.setAttribute("aria-expanded", "false");
  trigger.addEventListener("click", (event) => {
    event.stopPropagation();
    // Read before `closeDropdowns`, which takes the class from this container too; read
    // afterwards, a second click would open the menu again.
    const wasOpen = container.classList.contains("open");
    closeDropdowns();
    if (!wasOpen) open(container);
  });
  menu.addEventListener("click", (event) => choose(event, menu));
  container.addEventListener("keydown", (event) => handleMenuKey(event, trigger, menu));
}

export function closeDropdowns(): void {
  for (const container of document.querySelectorAll(".velmora-dropdown.open")) {
    container.classList.remove("open");
    for (const item of container.querySelectorAll(".submenu-open")) item.classList.remove("submenu-open");
    container.querySelector(":scope > button")?.setAttribute("aria-expanded", "false");
    container
      .querySelector(":scope > .velmora-menu")
      ?.dispatchEvent(new CustomEvent("velmora:menu-close", { bubbles: true }));
  }
  menuState.__velmoraMenuActive = false;
}

publish({ initVelmoraDropdown });

function open(container: HTMLElement): void {
  container.classList.add("open");
  container.querySelector(":scope > button")?.setAttribute("aria-expanded", "true");
  menuState.__velmoraMenuActive = true;
}

function choose(event: Event, menu: HTMLElement): void {
  // The innermost item counts: a click on an entry of a submenu finds that entry, not the parent
  // item around it.
  const item = event.target instanceof Element ? event.target.closest(".velmora-menu-item") : null;
  if (!item || item.hasAttribute("disabled") || item.classList.contains("disabled")) return;
  if (item.classList.contains("has-submenu")) {
    event.stopPropagation();
    for (const sibling of item.parentElement?.children ?? [])
      if (sibling !== item) sibling.classList.remove("submenu-open");
    item.classList.toggle("submenu-open");
    return;
  }
  // Listeners run before this call returns, so `velmora:select` reaches them while the menu is
  // still open and ahead of `velmora:menu-close`.
  menu.dispatchEvent(new CustomEvent("velmora:select", { bubbles: true, detail: { item } }));
  closeDropdowns();
}
