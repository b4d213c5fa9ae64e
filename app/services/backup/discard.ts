import { phone } from '../../../phone/ports/phone.ts';

/** Deletes parts of a backup. Errors are only logged, as the next start deletes what is left. */
export async function discard(...paths: string[]): Promise<void> {
  const deleting = await Promise.allSettled(paths.map((path) => phone.files.delete(path)));
  for (const step of deleting) if (step.status === 'rejected') console.error('Part of a backup is left:', step.reason);
}
