/**
 * The only door to the page's global object. Project scripts, extensions and the browser console reach the
 * running page through these names; the client's own code imports instead.
 */
export interface PageValue<T> {
  readonly get: () => T;
  /** Without it, what a script assigns is ignored. */
  readonly set?: (value: T) => void;
}

/** Puts operations and lasting objects on the page under their names. */
export function publish(names: Readonly<Record<string, unknown>>): void {
  for (const [name, value] of Object.entries(names)) {
    Object.defineProperty(globalThis, name, { value, writable: true, configurable: true, enumerable: true });
  }
}

/** Puts a piece of typed state on the page: reading gives the value of the moment, writing counts at once. */
export function publishState<T extends object>(names: { readonly [K in keyof T]: PageValue<T[K]> }): void {
  for (const name of Object.keys(names) as (keyof T & string)[]) {
    const { get, set } = names[name];
    Object.defineProperty(globalThis, name, {
      get,
      set: set ?? ignore,
      configurable: true,
      enumerable: true,
    });
  }
}

/** Publishes fields of a state object under their own names, readable and writable. */
export function publishFields<T extends object>(state: T, ...fields: (keyof T & string)[]): void {
  for (const field of fields) {
    Object.defineProperty(globalThis, field, {
      get: () => state[field],
      set: (value: T[typeof field]) => {
        state[field] = value;
      },
      configurable: true,
      enumerable: true,
    });
  }
}

function ignore(): void {}
