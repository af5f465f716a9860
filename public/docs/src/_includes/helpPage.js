/**
 * Opens popup links in a window, shows and hides the sidebar, marks the current page in it and
 * turns pages by the arrow keys. Whether the sidebar is shown is held by the body's `sidebar-open`
 * class. The arrow keys follow the links `docs-prev` and `docs-next`, whose addresses and
 * visibility turnPages.js sets.
 */
const POPUP = "width=1200,height=800,menubar=no,toolbar=no,location=no,status=no";
const NARROW = 900;

document.addEventListener("click", (event) => {
  const link = event.target.closest("a.popup-link");
  if (!link) return;
  event.preventDefault();
  // The fixed window name lets a second link reuse the window that is already open.
  window.open(link.href, "cheatsheet", POPUP);
});

const { body } = document;
const toggle = document.querySelector(".docs-menu-toggle");
const sidebar = document.querySelector(".sidebar");

function showSidebar(isShown) {
  body.classList.toggle("sidebar-open", isShown);
  toggle?.setAttribute("aria-expanded", String(isShown));
}

toggle?.addEventListener("click", () => showSidebar(!body.classList.contains("sidebar-open")));
document.querySelector(".sidebar-overlay")?.addEventListener("click", () => showSidebar(false));
sidebar?.addEventListener("click", ({ target }) => {
  if (target.tagName === "A" && window.innerWidth <= NARROW) showSidebar(false);
});
document.addEventListener("keydown", ({ key }) => {
  if (key === "Escape" && body.classList.contains("sidebar-open")) showSidebar(false);
});

/**
 * Without the fragment, a page opened at one of its headings still equals its link in the sidebar.
 */
const here = location.href.replace(/#.*/s, "");
for (const link of sidebar?.querySelectorAll("a[href]") ?? []) {
  if (link.href !== here) continue;
  link.classList.add("active");
  link.setAttribute("aria-current", "page");
  link.closest("details")?.setAttribute("open", "");
  sidebar.scrollTop = link.offsetTop - sidebar.clientHeight / 2;
}

const TURNS = { ArrowLeft: "prev", ArrowUp: "prev", ArrowRight: "next", ArrowDown: "next" };
document.addEventListener("keydown", ({ key, target }) => {
  if (!(key in TURNS) || ["INPUT", "TEXTAREA"].includes(target.tagName)) return;
  const link = document.getElementById(`docs-${TURNS[key]}`);
  // An end of the order is known by the inline style, so hiding the link by a class would not stop
  // the key.
  if (link.style.visibility !== "hidden") location.href = link.href;
});
