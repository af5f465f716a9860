import { bindParam } from "../../control/paramBinding.ts";
import { defineCue } from "../../engine/defineCue.ts";
import type { CueArg } from "../../parser/ast.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { textTarget } from "./textTarget.ts";

/** `display(v:follow(fader.vel, 0, 100), fmt:"speed {v} %")` writes live values on a text of the drawing. */
const NO_VALUES: ReadonlySet<string> = new Set(["fmt", "dec", "uid"]);
const QUOTES = /^[`'"]+|[`'"]+$/g;
/** More are not to be had of a number. */
const MOST_DECIMALS = 100;

let unnamed = 0;

function handleDisplayCue(element: Element, args: readonly CueArg[] = []): void {
  const target = textTarget(element);
  if (!target) {
    console.error("[display] nowhere to write on", element);
    return;
  }
  const written = (name: string) => args.findLast(({ type }) => type === name)?.value;
  const format = written("fmt") === undefined ? null : String(written("fmt")).replace(QUOTES, "");
  const decimals = readDecimals(written("dec"));
  const uid = written("uid") ?? `display_${++unnamed}`;
  const scope = scopeOf(element);

  const values = new Map<string, number>();
  let isComplete = false;
  const render = () => {
    if (!isComplete) return;
    const text = describe(values, format, decimals);
    if (text !== target.textContent) target.textContent = text;
  };
  for (const { type: name, value } of args) {
    if (NO_VALUES.has(name)) continue;
    const follow = (now: number) => {
      values.set(name, now);
      render();
    };
    const binding = bindParam(value, follow, { owner: `display:${uid}:${name}` });
    values.set(name, binding.value);
    scope.add(binding.unbind);
  }
  isComplete = true;
  render();
}

function describe(values: ReadonlyMap<string, number>, format: string | null, decimals: number): string {
  const texts = new Map(
    [...values].map(([name, value]) => [name, Number.isFinite(value) ? value.toFixed(decimals) : ""]),
  );
  if (format === null) return [...texts.values()].join(" ");
  return format.replace(/\{(\w+)\}/g, (placeholder, name: string) => texts.get(name) ?? placeholder);
}

function readDecimals(written: unknown): number {
  const decimals = Math.trunc(Number(written ?? 1));
  return Number.isNaN(decimals) ? 1 : Math.min(MOST_DECIMALS, Math.max(0, decimals));
}

defineCue("cueDisplay", {
  readsDrawing: true,
  found({ cue, element }) {
    handleDisplayCue(element, cue.args);
    return "taken";
  },
});
