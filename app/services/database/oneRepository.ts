import { type Connection, Repository } from './sql.ts';

type RepositoryClass<Operations = Repository> = new (db: Connection) => Operations;

type AllOf<Classes> = Classes extends [RepositoryClass<infer First>, ...infer Rest] ? First & AllOf<Rest> : Repository;

/** One class with the operations of all these. */
export function oneRepository<Classes extends RepositoryClass[]>(...classes: Classes): RepositoryClass<AllOf<Classes>> {
  const joined = class extends Repository {};
  for (const { prototype } of classes) {
    const { constructor: _, ...operations } = Object.getOwnPropertyDescriptors(prototype);
    Object.defineProperties(joined.prototype, operations);
  }
  return joined as RepositoryClass<AllOf<Classes>>;
}
