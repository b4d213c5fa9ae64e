const newest = new Map<string, Promise<void>>();

/** Work of one name runs one after the other, in the order asked for; a failure holds up nobody. */
export function inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const result = (newest.get(name) ?? Promise.resolve()).then(work);
  const end = result.then(forget, forget);
  function forget(): void {
    if (newest.get(name) === end) newest.delete(name);
  }
  newest.set(name, end);
  return result;
}
