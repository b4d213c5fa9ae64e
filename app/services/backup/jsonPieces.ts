const ENTRIES = 2000;

/** The JSON text of a record of lists, in pieces that are made quickly. */
export function* jsonPieces(lists: Record<string, readonly unknown[]>): Generator<string> {
  let before = '{';
  for (const [name, list] of Object.entries(lists)) {
    yield `${before}${JSON.stringify(name)}:[`;
    for (let at = 0; at < list.length; at += ENTRIES) {
      const piece = JSON.stringify(list.slice(at, at + ENTRIES)).slice(1, -1);
      yield at ? `,${piece}` : piece;
    }
    before = '],';
  }
  yield before === '{' ? '{}' : ']}';
}
