/** Where drawing programs keep a shape's name as it was written, since not every sign may stand in an id. */
export const NAMES_BESIDE_ID = ["data-name", "serif:id"] as const;
