import type { Row, SqlValue, Statement } from '../../../phone/ports/database.ts';
import { insertInto, update, type Values } from './sql.ts';

interface Column {
  /** Name, type and constraints, as in CREATE TABLE. */
  sql: string;
  /** For values that differ between record and table. */
  toRecord?(stored: SqlValue): unknown;
  toTable?(value: unknown): SqlValue;
}

/** A boolean, stored as 0 or 1. */
export const flag = (sql: string): Column => ({
  sql,
  toRecord: (stored) => stored === 1,
  toTable: (value) => (value ? 1 : 0),
});

/** A number that early backups may lack. */
export const zeroIfMissing = (sql: string): Column => ({ sql, toTable: (value) => (value ?? 0) as SqlValue });

interface Options<Entry> {
  name: string;
  /** What its rows are called while a backup is restored. */
  title: string;
  /** The column of each field. Records in backups have the fields in this order. */
  columns: { [Field in keyof Entry]-?: string | Column };
  /** Fields whose columns early versions of the table lack. */
  addedLater?: (keyof Entry)[];
  /** Replaces the CREATE TABLE that is made from the columns. */
  create?: string[];
  indexes?: string[];
  /** For tables where a plain DELETE isn't enough. */
  deleteAll?: Statement[];
  /** SQL condition for rows that belong into a backup. By default, all do. */
  isBackedUp?: string;
  /** Whether a record of a backup is restored. By default, all are. */
  isRestored?(record: Entry): boolean;
}

export type TableDefinition<Entry extends object> = ReturnType<typeof defineTable<Entry>>;

/** Describes a table once: its CREATE statement, its records and its backup are made from its columns. */
export function defineTable<Entry extends object>({ name, title, addedLater = [], ...options }: Options<Entry>) {
  const columns = Object.entries<string | Column>(options.columns).map(([field, given]) => {
    const column = typeof given === 'string' ? { sql: given } : given;
    return { ...column, field: field as keyof Entry, name: column.sql.replace(/ .*/, '') };
  });
  const columnsOf = (record: Partial<Entry>) => columns.filter(({ field }) => field in record);
  const toValues = (record: Partial<Entry>, written: typeof columns) => {
    const values: Values = {};
    for (const { field, name, toTable } of written) {
      values[name] = toTable ? toTable(record[field]) : (record[field] as SqlValue | undefined);
    }
    return values;
  };
  return {
    name,
    title,
    create: [
      ...(options.create ?? [`CREATE TABLE IF NOT EXISTS ${name} (${columns.map(({ sql }) => sql).join(', ')})`]),
      ...(options.indexes ?? []),
    ],
    addedColumns: columns.filter(({ field }) => addedLater.includes(field)).map(({ sql }) => sql),
    isBackedUp: options.isBackedUp ?? 'TRUE',
    deleteAll: options.deleteAll ?? [{ sql: `DELETE FROM ${name}` }],

    toRecord(row: Row): Entry {
      const record: Partial<Record<keyof Entry, unknown>> = {};
      for (const { field, name, toRecord } of columns) {
        const stored = row[name] ?? null;
        record[field] = toRecord ? toRecord(stored) : stored;
      }
      return record as Entry;
    },

    /** Fields that aren't given get the defaults of their columns. */
    insert: (record: Partial<Entry>, verb?: string) => insertInto(name, toValues(record, columnsOf(record)), verb),

    /** Fields that aren't given stay as they are. */
    update: (id: number, changes: Partial<Entry>) => update(name, id, toValues(changes, columnsOf(changes))),

    /** Inserts records of a backup, with their ids, into this table or one with the same columns. */
    importData(records: Entry[], into = name): Statement[] {
      const restored = options.isRestored ? records.filter(options.isRestored) : records;
      return restored.map((record) => insertInto(into, toValues(record, columns)));
    },
  };
}
