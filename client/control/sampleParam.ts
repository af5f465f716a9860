import { bindParam, isOscRef, isSignalRef } from "./paramBinding.ts";

/** True for a value that follows signals. */
export function isBound(value: unknown): boolean {
  return isSignalRef(value) || isOscRef(value);
}

/** Where a value that follows signals stands now, for cues that look only once. */
export function sampleParam(value: unknown, range: { readonly min: number; readonly max: number }): number {
  const binding = bindParam(value, () => {}, range);
  binding.unbind();
  return binding.value;
}
