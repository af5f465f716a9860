/** Gives the header's links the pages before and after this one, in the order of the sidebar. */
const sidebar = document.querySelector(".sidebar");
const order = Array.from(sidebar?.querySelectorAll("a[href]") ?? [], ({ href }) => href);
const position = order.indexOf(location.href.replace(/#.*/s, ""));
const neighbours = {
  "docs-prev": order[position - 1],
  "docs-next": position < 0 ? undefined : order[position + 1],
};
for (const [id, address] of Object.entries(neighbours)) {
  const link = document.getElementById(id);
  if (address) link.href = address;
  else link.style.visibility = "hidden";
}
