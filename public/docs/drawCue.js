/** An example as it stands in a shape. A mistake in one of its cues fails the build. */
import { CUE_KINDS, cuesIn, parseCueToAST, readTemplate, slipsIn, splitParameters } from "./cueLanguage.js";

export function drawCue(text, { cue, parameters, shares, shared }) {
  for (const written of cuesIn(text.trim()).flatMap(handedOut)) {
    const fault = faultOf(written, cue, { ...parameters, ...shared?.[shares] });
    if (fault) throw new Error(`The example ${written} is wrong. ${fault}`);
  }
  return `<pre class="cue" title="A click selects it, ready to copy"><code>${escapeMarkup(text.trim())}</code></pre>\n`;
}

/** What a page shows in its `cue` fences. */
export function examplesIn(source) {
  return Array.from(source.matchAll(/^```cue\n([\s\S]*?)\n```$/gm), ([, cues]) => cues);
}

function faultOf(written, cue, parameters) {
  const { type, said } = read(written);
  if (said) return said;
  const unknown = type === cue && !CUE_KINDS[type].takesOthers ? strangersIn(written, parameters) : [];
  if (unknown.length > 0) return `Its page does not explain ${unknown.join(", ")}.`;
  return slipsIn(written)[0]?.text;
}

function strangersIn(written, parameters) {
  const all = splitParameters(written.slice(written.indexOf("(") + 1, written.lastIndexOf(")")));
  const names = all.flatMap((parameter) => /^(\w+):/.exec(parameter)?.[1] ?? []);
  return names.filter((name) => !(name in parameters));
}

/** What `propagate(…)` gives to each shape, with a number for all that is drawn. */
function handedOut(cue) {
  // No cue: the score takes it out of the text before it reads the others.
  if (/^drag\((?:uid:\w+)?\)$/.test(cue)) return [];
  if (!cue.startsWith("propagate(")) return cue;
  const template = readTemplate(cue);
  return typeof template === "string" ? cue : template.cues.map((one) => one.replace(/\$\{\d+\}/g, "1"));
}

/** The parser says on the console what it cannot read, and what it passes over. */
function read(written) {
  const said = [];
  const { warn, error } = console;
  console.warn = console.error = (...words) => said.push(words.join(" "));
  try {
    return { type: parseCueToAST(written)?.type, said: said.join("\n") };
  } catch (problem) {
    return { said: [...said, problem.message].join("\n") };
  } finally {
    Object.assign(console, { warn, error });
  }
}

function escapeMarkup(text) {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
