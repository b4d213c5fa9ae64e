const newest = new Map<unknown, Promise<void>>();

/** Work with the same key runs one after the other, in the order asked for. A failure stops nothing that follows. */
export function inTurn<Result>(key: unknown, work: () => Result | Promise<Result>): Promise<Result> {
  const result = (newest.get(key) ?? Promise.resolve()).then(work);
  const end = result.then(forget, forget);
  function forget(): void {
    if (newest.get(key) === end) newest.delete(key);
  }
  newest.set(key, end);
  return result;
}
