/** Looks through all pages. What it finds stands in the menu's place, for as long as there is something in the field. */
const form = document.getElementById("docs-search");
const [field] = form.elements;
const list = document.getElementById("docs-found");
const index = new URL(field.dataset.index, location.href);
const MOST = 20;
let places;

async function search() {
  places ??= fetch(index).then((answer) => answer.json());
  const all = await places;
  const words = field.value.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  const found = all
    .map((place) => ({ place, worth: worthOf(place, words) }))
    .filter(({ worth }) => worth > 0)
    .sort((one, other) => other.worth - one.worth);
  form.parentElement.classList.toggle("searching", words.length > 0);
  form.parentElement.scrollTop = 0;
  list.replaceChildren(...found.slice(0, MOST).map(({ place }) => entry(place, words)));
  if (found.length === 0) list.textContent = "Nothing found. Try another word.";
}

/** Each of the words has to be there. A title says more than a text, and a whole word more than its beginning. */
function worthOf({ title, heading, text, words: others }, words) {
  const read = (texts) => ` ${texts.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, " ")} `;
  const parts = [
    { said: read(title), weight: heading ? 4 : 16 },
    { said: read(heading), weight: 8 },
    { said: read(others), weight: 4 },
    { said: read(text), weight: 1 },
  ];
  const worth = words.map((word) =>
    parts.reduce((sum, { said, weight }) => {
      const isThere = said.includes(` ${word} `) ? 3 : said.includes(` ${word}`) ? 1 : 0;
      return sum + weight * isThere;
    }, 0),
  );
  return worth.includes(0) ? 0 : worth.reduce((sum, one) => sum + one, 0);
}

function entry({ address, title, heading, text }, words) {
  const link = Object.assign(document.createElement("a"), {
    href: new URL(address, index),
    textContent: heading ? `${title}: ${heading}` : title,
  });
  const about = document.createElement("small");
  about.textContent = around(text, words);
  const item = document.createElement("li");
  item.append(link, about);
  return item;
}

/** Some words from where the text says what is looked for. */
function around(text, words) {
  const at = Math.max(0, ...words.map((word) => text.toLowerCase().indexOf(word)));
  const start = at < 40 ? 0 : text.indexOf(" ", at - 30) + 1;
  const end = text.indexOf(" ", start + 80);
  return `${start > 0 ? "… " : ""}${end < 0 ? text.slice(start) : `${text.slice(start, end)} …`}`;
}

field.addEventListener("input", search);
form.addEventListener("submit", async (event) => {
  event.preventDefault();
  await search();
  list.querySelector("a")?.click();
});
