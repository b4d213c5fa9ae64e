const newest = new Map<unknown, Promise<void>>();

/** Runs work with the same key one after the other, in the order of the calls. Errors don't affect later work. */
export function inTurn<Result>(key: unknown, work: () => Result | Promise<Result>): Promise<Result> {
  const result = (newest.get(key) ?? Promise.resolve()).then(work);
  const end = result.then(forget, forget);
  function forget(): void {
    if (newest.get(key) === end) newest.delete(key);
  }
  newest.set(key, end);
  return result;
}
