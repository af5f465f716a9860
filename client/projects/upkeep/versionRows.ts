import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { foldVersions } from "./foldVersions.ts";
import { tellVersionsApart } from "./tellVersionsApart.ts";
import type { VersionPair } from "./versionsThread.ts";
import { versionTime } from "./versionTime.ts";

export interface ScoreVersion {
  /** Name in the project's `versions/` folder. */
  readonly file: string;
  /** Milliseconds since the epoch. */
  readonly ts: number;
  readonly label?: string;
  /** Bytes. */
  readonly size: number;
}

/** A row for each version, those of one sitting folded together. Each says what is new in it once it is seen. */
export function versionRows(
  newestFirst: readonly ScoreVersion[],
  folder: string,
  restore: (version: ScoreVersion) => void,
): HTMLElement[] {
  const before = new Map(newestFirst.map((version, index) => [version, newestFirst[index + 1]]));
  const news = new Map<Element, VersionPair>();
  const addressOf = ({ file }: ScoreVersion) => folder + encodeURIComponent(file);
  const row = (version: ScoreVersion) => {
    const former = before.get(version);
    const change = element("span", { class: "version-change" }, former ? "…" : "the first");
    if (former) news.set(change, { before: addressOf(former), version: addressOf(version) });
    const { ts, label, size } = version;
    return element(
      "div",
      { class: "version-row" },
      element("span", { class: "version-time" }, versionTime(ts, Date.now())),
      element(
        "span",
        { class: "version-what" },
        ...(label ? [element("span", { class: "version-label" }, `· ${label}`)] : []),
        change,
      ),
      element("span", { class: "version-size" }, `${Math.round(size / 1024)} KB`),
      element("a", { href: addressOf(version), target: "_blank", rel: "noopener" }, "view"),
      button("Restore", () => restore(version), { class: "button button--small" }),
    );
  };
  const rows = foldVersions(newestFirst).flatMap(([newest, ...others]) => [
    row(newest!),
    ...(others.length > 0 ? [fold(others, others.map(row))] : []),
  ]);
  tellVersionsApart(news);
  return rows;
}

function fold(versions: readonly ScoreVersion[], rows: readonly HTMLElement[]): HTMLElement {
  const since = versionTime(versions.at(-1)!.ts, Date.now());
  const summary = element("summary", {}, `${rows.length} more, back to ${since}`);
  return element("details", { class: "version-fold" }, summary, ...rows);
}
