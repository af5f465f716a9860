/*
 * Checks the page's menus by clicks and key events on a small page that is built anew for each
 * test. Listeners on the container gather what the menus announce, closings as a count and chosen
 * items as ids, and the tests compare these with the class `open` and the shared menu state.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { menuState } from "../state/menuState.ts";
import { initDropdowns } from "./dropdowns.ts";

const page = `
  <div class="velmora-dropdown" id="main">
    <button></button>
    <div class="velmora-menu">
      <div class="velmora-menu-item has-submenu" id="file">File<div class="velmora-submenu">
        <div class="velmora-menu-item" id="open" tabindex="-1">Open…</div></div></div>
      <div class="velmora-menu-item has-submenu" id="demos">Demos<div class="velmora-submenu"></div></div>
      <div class="velmora-menu-item disabled" id="none">(no demos found)</div>
    </div>
  </div>
  <p id="outside"></p>`;

const get = (id: string) => document.getElementById(id)!;
const trigger = () => get("main").querySelector("button")!;
const isOpen = () => get("main").classList.contains("open");
/**
 * The key goes to whatever has the focus at that moment, so in a row of keys each lands where the
 * one before left the focus.
 */
const press = (key: string) =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent("keydown", { key, bubbles: true }),
  );

let closings = vi.fn();
let chosen: string[] = [];

beforeEach(() => {
  document.body.innerHTML = page;
  // Each run adds another click listener to the document. The count of closings stays right,
  // because only a container that is open when `closeDropdowns` runs announces one.
  initDropdowns();
  closings = vi.fn();
  chosen = [];
  get("main").addEventListener("velmora:menu-close", closings);
  get("main").addEventListener("velmora:select", (event) => {
    chosen.push((event as CustomEvent<{ item: Element }>).detail.item.id);
  });
});

test("a second click, a click outside and Escape each close the menu once", () => {
  for (const close of [() => trigger().click(), () => get("outside").click(), () => press("Escape")]) {
    trigger().click();
    expect([isOpen(), menuState.__velmoraMenuActive]).toEqual([true, true]);
    close();
    expect([isOpen(), menuState.__velmoraMenuActive]).toEqual([false, false]);
  }
  expect(closings).toHaveBeenCalledTimes(3);
  press("Escape");
  expect(closings).toHaveBeenCalledTimes(3);
});

test("one submenu is open at a time; an item in it is announced and closes the menu", () => {
  trigger().click();
  get("file").click();
  get("demos").click();
  expect(get("file").classList.contains("submenu-open")).toBe(false);
  expect(get("demos").classList.contains("submenu-open")).toBe(true);
  // `choose` returns early for this item, and the click lies inside the container, so neither it
  // nor the document's listener closes the menu.
  get("none").click();
  expect([isOpen(), chosen]).toEqual([true, []]);
  get("open").click();
  expect([isOpen(), chosen]).toEqual([false, ["open"]]);
});

test("the keyboard reaches and chooses an item of a submenu", () => {
  // A plain div takes the focus only with a tabindex, and only while it is displayed.
  for (const item of document.querySelectorAll<HTMLElement>(".velmora-menu-item")) item.tabIndex = -1;
  document.head.insertAdjacentHTML("beforeend", "<style>.velmora-submenu{display:block}</style>");
  trigger().focus();
  for (const key of ["ArrowDown", "Enter", "Enter"]) press(key);
  expect([isOpen(), chosen]).toEqual([false, ["open"]]);
  expect(document.activeElement).toBe(trigger());
});
