/** A path below "/documents", "/caches" or "/temporary". It can begin with "file://". */
export type Path = string;

/** A `Path`, or a "content://" address in the phone's shared storage. */
export type Source = string;

export type Bytes = Uint8Array;
