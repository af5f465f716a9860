/** Declarations by their lower-case names. */
export function readStyle(style: string): ReadonlyMap<string, string> {
  const declarations = style.split(";").map((declaration) => {
    // Only the first colon parts name from value; later ones are joined again, so a value may
    // contain colons.
    const [name = "", ...value] = declaration.split(":");
    return [name.trim().toLowerCase(), value.join(":").trim()] as const;
  });
  return new Map(declarations.filter(([name]) => name !== ""));
}

export interface TextFace {
  readonly fontSize: number;
  /** From line to line. */
  readonly lineHeight: number;
  readonly align: string;
}

export function faceOf(style: ReadonlyMap<string, string>): TextFace {
  // A missing, unreadable or zero size becomes 12.
  const fontSize = Number.parseFloat(style.get("font-size") ?? "") || 12;
  const written = style.get("line-height") ?? "1.4";
  const number = Number.parseFloat(written);
  const align = style.get("text-align") ?? "left";
  if (written.endsWith("px") && number) return { fontSize, lineHeight: number, align };
  const share = written.endsWith("%") ? number / 100 : number;
  // A plain number or percentage multiplies the font size: 150% of 20 gives 30. `normal` parses to
  // NaN and counts as 1.4, so size 10 gives 14.
  return { fontSize, lineHeight: (Number.isNaN(share) ? 1.4 : share) * fontSize, align };
}
