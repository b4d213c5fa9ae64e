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

/** For keys from outside: ignores inherited properties such as "constructor". */
export function ownValue<Value>(values: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(values, key) ? values[key] : undefined;
}

/** Removes the item if it is in the list, otherwise adds it. */
export function toggled<Item>(list: readonly Item[], item: Item): Item[] {
  return list.includes(item) ? list.filter((one) => one !== item) : [...list, item];
}

/** Merges two objects. Values of the second one win; arrays are replaced, not merged. */
export function deepMerge<A extends object, B extends object>(a: A, b: B): A & B {
  const merged = { ...a } as Fields;
  for (const [key, value] of Object.entries(b)) {
    merged[key] = isRecord(value) ? deepMerge(isRecord(merged[key]) ? merged[key] : {}, value) : value;
  }
  return merged as A & B;
}

/** Calls `action` once, `ms` after the last call, with the arguments of that call. */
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

/** The result of `action` for each different argument, for which it is called once. */
export function onceForEach<Argument, Result>(action: (argument: Argument) => Result): (argument: Argument) => Result {
  const results = new Map<string, Result>();
  return (argument) => {
    const key = JSON.stringify(argument) ?? '';
    const result = results.has(key) ? (results.get(key) as Result) : action(argument);
    results.set(key, result);
    return result;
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
