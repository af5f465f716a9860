/** Code that looks at boxes in each frame looks at so many: of a long list, some now and more in the next frame. */
export function takeTurns(perFrame: number): <Item>(all: readonly Item[]) => readonly Item[] {
  let at = 0;
  return (all) => {
    if (all.length <= perFrame) return all;
    at %= all.length;
    const some = [...all, ...all].slice(at, at + perFrame);
    at += perFrame;
    return some;
  };
}
