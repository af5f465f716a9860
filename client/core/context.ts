/**
 * A value that holds while a function runs and for everything that it calls, so that nobody has to pass it on. It does
 * not outlast an `await`.
 */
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
