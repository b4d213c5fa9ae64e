import { type Connection, Repository } from './sql.ts';

type RepositoryClass<Operations = Repository> = new (db: Connection) => Operations;

type AllOperations<Classes> = Classes extends [RepositoryClass<infer First>, ...infer Rest]
  ? First & AllOperations<Rest>
  : Repository;

/** Makes one class that has the methods of all these classes. */
export function combineRepositories<Classes extends RepositoryClass[]>(
  ...classes: Classes
): RepositoryClass<AllOperations<Classes>> {
  const combined = class extends Repository {};
  for (const { prototype } of classes) {
    const { constructor: _, ...operations } = Object.getOwnPropertyDescriptors(prototype);
    Object.defineProperties(combined.prototype, operations);
  }
  return combined as RepositoryClass<AllOperations<Classes>>;
}
