import type { Among, SimilarEntry, Vector } from '../../ports/Vvdb.ts';
import { appendEntries, type Entry, fileVersion, readEntries, VECTOR_LENGTH, writeEntries } from './vectorFile.ts';

/** A vector store in memory. Saving appends the new entries to the file. */
export class VectorStore {
  /** How many entries, from the beginning of the list, are already in the file. */
  private saved: number;
  private readonly texts: Set<string>;

  private constructor(
    private readonly file: string,
    private entries: Entry[],
    /** The file contains deleted entries or is damaged, so entries can't be appended. */
    private needsNewFile: boolean,
    private version: string,
  ) {
    this.saved = entries.length;
    this.texts = new Set(entries.map(({ metadata }) => metadata));
  }

  static open(file: string): VectorStore {
    const version = fileVersion(file);
    if (!version) return new VectorStore(file, [], true, version);
    const { entries, isWhole } = readEntries(file);
    return new VectorStore(file, entries, !isWhole, version);
  }

  /** False if another program has changed the file. */
  isCurrent(): boolean {
    return fileVersion(this.file) === this.version;
  }

  add(vector: Vector, metadata: string): void {
    const entry = { vector: unitVector(vector), metadata: sortedText(metadata) };
    this.entries.push(entry);
    this.texts.add(entry.metadata);
  }

  has(metadata: string): boolean {
    return this.texts.has(sortedText(metadata));
  }

  closest(vector: Vector, count: number, among?: Among): SimilarEntry[] {
    const wanted = unitVector(vector);
    const best: { score: number; entry: Entry }[] = [];
    for (const entry of among ? this.entries.filter(isAmong(among)) : this.entries) {
      const score = product(entry.vector, wanted);
      if (best.length >= count && score <= (best.at(-1)?.score ?? Number.POSITIVE_INFINITY)) continue;
      const place = best.findIndex((other) => other.score < score);
      best.splice(place < 0 ? best.length : place, 0, { score, entry });
      best.length = Math.min(best.length, count);
    }
    return best.map(({ score, entry }) => ({ score, embedding: { metadata: JSON.parse(entry.metadata) } }));
  }

  remove(metadata: string): void {
    const wanted = Object.entries(sorted(JSON.parse(metadata)) as object).map(
      ([name, value]) => [name, JSON.stringify(value)] as const,
    );
    const left = this.entries.filter(({ metadata: text }) => {
      // Parsing them all would take long.
      const members = wanted.every(([, value]) => text.includes(value)) && JSON.parse(text);
      const isWanted = members && wanted.every(([name, value]) => JSON.stringify(members[name]) === value);
      if (isWanted) this.texts.delete(text);
      return !isWanted;
    });
    if (left.length === this.entries.length) return;
    this.entries = left;
    this.needsNewFile = true;
  }

  save(temporary: string): void {
    if (!this.version && this.entries.length === 0) return;
    if (this.needsNewFile) writeEntries(this.file, temporary, this.entries);
    else if (this.saved < this.entries.length) appendEntries(this.file, this.entries.slice(this.saved));
    this.needsNewFile = false;
    this.saved = this.entries.length;
    this.version = fileVersion(this.file);
  }
}

/** Reads only this property: parsing all metadata would take longer than comparing all vectors. */
function isAmong({ property, values }: Among): (entry: Entry) => boolean {
  const name = `${JSON.stringify(property)}:"`;
  const wanted = new Set(values);
  return ({ metadata }) => {
    const start = metadata.indexOf(name) + name.length;
    return start >= name.length && wanted.has(metadata.slice(start, metadata.indexOf('"', start)));
  };
}

/** JSON text with sorted properties, so that equal objects have equal texts. */
function sortedText(metadata: string): string {
  const members: unknown = JSON.parse(metadata);
  if (typeof members !== 'object' || !members || Array.isArray(members)) throw new Error('Metadata must be an object');
  return JSON.stringify(sorted(members));
}

function sorted(value: unknown): unknown {
  if (typeof value !== 'object' || !value) return value;
  if (Array.isArray(value)) return value.map(sorted);
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1));
  return Object.fromEntries(members.map(([name, member]) => [name, sorted(member)]));
}

/** Scales a vector to length 1. The cosine of two such vectors is their dot product. */
function unitVector(vector: Vector): Float32Array {
  if (vector.length !== VECTOR_LENGTH) throw new Error(`Expected ${VECTOR_LENGTH} numbers, got ${vector.length}`);
  const unit = Float32Array.from(vector);
  const length = Math.sqrt(product(unit, unit));
  if (!Number.isFinite(length)) throw new Error('A vector must hold finite numbers');
  return length > 0 ? unit.map((number) => number / length) : unit;
}

/** Four separate sums are twice as fast as one. */
function product(first: Float32Array, second: Float32Array): number {
  let a = 0;
  let b = 0;
  let c = 0;
  let d = 0;
  for (let i = 0; i < VECTOR_LENGTH; i += 4) {
    a += (first[i] as number) * (second[i] as number);
    b += (first[i + 1] as number) * (second[i + 1] as number);
    c += (first[i + 2] as number) * (second[i + 2] as number);
    d += (first[i + 3] as number) * (second[i + 3] as number);
  }
  return a + b + c + d;
}
