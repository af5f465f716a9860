/** What holds while something is done, and for all that this calls. */
export function makeContext<Value>(usual: Value) {
  let current = usual;
  return {
    get: (): Value => current,
    during<Result>(value: Value, act: () => Result): Result {
      const before = current;
      current = value;
      try {
        return act();
      } finally {
        current = before;
      }
    },
  };
}
