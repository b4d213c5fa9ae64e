export interface Store {
  /** Null if the key doesn't exist. */
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  getMany(keys: string[]): Promise<Record<string, string | null>>;
  /** Writes all values or none. */
  setMany(texts: Record<string, string>): Promise<void>;
}
