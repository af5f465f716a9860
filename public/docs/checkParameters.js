/** The pages and the cue language tell of the same cues and parameters; what only one of them knows fails the build. */
import { CUE_KINDS, namesOf } from "./cueLanguage.js";
import { examplesIn } from "./drawCue.js";

export function checkParameters(site) {
  site.addCollection("pagesOfCues", (all) => {
    const pages = all.getAll().filter(({ url }) => url.startsWith("/cues/"));
    const faults = findGaps(
      pages.map(({ url, data, rawInput }) => ({ url, text: rawInput, ...data })),
      CUE_KINDS,
    );
    if (faults.length > 0) throw new Error(faults.join("\n"));
    return pages;
  });
}

export function findGaps(pages, kinds) {
  return Object.entries(kinds).flatMap(([type, { words, parameters, isQuiet }]) => {
    const [word] = words;
    if (!word || isQuiet) return [];
    const file = `public/docs/src/cues/${word}.md`;
    const main = pages.find(({ url }) => url === `/cues/${word}/`);
    if (!main) return [`No page explains ${word}(…): write ${file}.`];
    const [example = ""] = examplesIn(main.text);
    if (!example.includes(`${word}(`))
      return [`The first example in ${file} has no ${word}(…), which the cue editor would offer.`];
    const known = namesOf(parameters);
    const own = pages.filter(({ cue }) => cue === type);
    const strangers = own.flatMap((page) =>
      Object.keys(explainedOn(page))
        .filter((name) => !known.includes(name))
        .map((name) => `${page.url} explains ${name}, which is not in the record of ${type}.`),
    );
    const explained = Object.assign({}, pages[0]?.shared.every, ...own.map(explainedOn));
    const missing = Object.keys(parameters).filter(
      (name) => !parameters[name].isQuiet && !(name in explained),
    );
    return [
      ...strangers,
      ...missing.map(
        (name) =>
          `No page explains ${name} of ${word}(…). Say there what it means, or in its record that it isQuiet.`,
      ),
    ];
  });
}

/** Its own parameters, and those of its family. */
function explainedOn({ parameters, shares, shared }) {
  return { ...parameters, ...shared?.[shares] };
}
