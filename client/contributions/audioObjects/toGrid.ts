/** World units: sounds that lie beside each other are easily brought in line. */
const GRID = 5;

export function toGrid(length: number): number {
  return Math.round(length / GRID) * GRID;
}
