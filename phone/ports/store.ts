export interface Store {
  /** Null when there is none, which differs from "". */
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  getMany(keys: string[]): Promise<Record<string, string | null>>;
  /** All or nothing. */
  setMany(texts: Record<string, string>): Promise<void>;
}
