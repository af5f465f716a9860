/** Browsers pass over blanks and control characters in front of an address and within its scheme. */
const SCRIPT_ADDRESS = new RegExp(
  `(?:^|;)${[..."javascript:"].map((sign) => `[\\0-\\x20]*${sign}`).join("")}`,
  "i",
);

/** Whether an attribute, by its name without prefix, would run something as its drawing is shown, touched or animated. */
export function runsScript(name: string, value: string): boolean {
  return /^(?:on|srcdoc$)/i.test(name) || SCRIPT_ADDRESS.test(value);
}
