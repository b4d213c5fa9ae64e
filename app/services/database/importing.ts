import type { Statement } from '../../../phone/ports/database.ts';

/** One step of a restore, with the text to show while it runs. */
export interface ImportStatement extends Statement {
  progress?: string;
}

/** One statement for each record, told as "Importing memories 3/12...". */
export function importStatements<Entry>(
  progress: string,
  records: Entry[],
  insert: (record: Entry) => Statement | undefined,
): ImportStatement[] {
  return records.flatMap((record, index) => {
    const statement = insert(record);
    return statement ? [{ ...statement, progress: `${progress} ${index + 1}/${records.length}...` }] : [];
  });
}
