/** A place below "/documents", "/caches" or "/temporary", with or without "file://" in front. */
export type Path = string;

/** A `Path`, or a "content://" address in the phone's shared storage. */
export type Source = string;

export type Bytes = Uint8Array;
