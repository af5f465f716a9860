/** A value that holds while a function runs, for all that it calls, so that nobody passes it on. It ends at an `await`. */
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
