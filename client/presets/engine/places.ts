/*
 * Turns unknown values into usable numbers or field records, falling back to 0 or an empty record.
 */
import { within01 } from "../../../common/within01.ts";

/** Numbers as files, messages and scripts write them. */
export function clamp01(value: unknown): number {
  return isNumber(value) ? within01(value) : 0;
}

export const isNumber = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value);

export function fieldsOf(value: unknown): Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null ? { ...value } : {};
}

/**
 * Progress is not clamped here, so 1.5 goes past `to`.
 */
export const onTheWay = (from: number, to: number, progress: number) => from + (to - from) * progress;
