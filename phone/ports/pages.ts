export interface PageReading {
  /** Milliseconds from the end of loading to the reading: scripts may write meanwhile. */
  waitMs?: number;
  /** The page is read as soon as it has this element (a CSS selector). */
  until?: string;
  /** Neither this machine nor its home network is reached: a failure says "home network". */
  publicOnly?: boolean;
  signal?: AbortSignal;
}

/** Reads web pages as a browser shows them. */
export interface Pages {
  /** The whole document as HTML. Fails where no browser is installed that can do it, and when there is no such page. */
  read(url: string, reading?: PageReading): Promise<string>;
}
