/** A copy of the list with the entry at `index`, or at the end for -1. */
export function withEntry<Entry>(list: readonly Entry[], index: number, entry: Entry): Entry[] {
  return list[index] === undefined ? [...list, entry] : list.with(index, entry);
}

export function withoutEntry<Entry>(list: readonly Entry[], index: number): Entry[] {
  return list.filter((_, at) => at !== index);
}
