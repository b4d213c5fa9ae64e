type Fields = Record<string, unknown>;

export function areObjectsEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (!isObject(a) || !isObject(b)) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && areObjectsEqual(a[key], b[key]))
  );
}

/** For keys from outside: every object has a "constructor" that nobody gave it. */
export function ownValue<Value>(values: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(values, key) ? values[key] : undefined;
}

/** The list without what was in it, or with what was not. */
export function toggled<Item>(list: readonly Item[], item: Item): Item[] {
  return list.includes(item) ? list.filter((one) => one !== item) : [...list, item];
}

/** A new object in which the second's fields win. Lists replace whole. */
export function deepMerge<A extends object, B extends object>(a: A, b: B): A & B {
  const merged = { ...a } as Fields;
  for (const [key, value] of Object.entries(b)) {
    merged[key] = isRecord(value) ? deepMerge(isRecord(merged[key]) ? merged[key] : {}, value) : value;
  }
  return merged as A & B;
}

/** Runs once, with the arguments of the last call, `ms` after it. */
export function debounce<Args extends unknown[]>(
  action: (...args: Args) => unknown,
  ms: number,
): (...args: Args) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return function (this: unknown, ...args) {
    clearTimeout(timer);
    timer = setTimeout(() => action.apply(this, args), ms);
  };
}

export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

function isObject(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null;
}

export function isRecord(value: unknown): value is Fields {
  return isObject(value) && !Array.isArray(value);
}
