/** A new list with the entry in its place; one from outside the list (-1) comes to its end. */
export function withEntry<Entry>(list: readonly Entry[], index: number, entry: Entry): Entry[] {
  return list[index] === undefined ? [...list, entry] : list.with(index, entry);
}

export function withoutEntry<Entry>(list: readonly Entry[], index: number): Entry[] {
  return list.filter((_, at) => at !== index);
}
