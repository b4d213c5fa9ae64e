/** Reads a web page as a browser shows it. */
export interface Pages {
  read(url: string, options?: { waitMs?: number; signal?: AbortSignal }): Promise<string>;
}
