import { onTestFinished } from 'vitest';
import { SUBSYSTEMS, type SubsystemName, type Subsystems } from '../../app/services/subsystems.ts';

type StandIn<Service> = Service extends (...values: never[]) => unknown ? Service : Partial<Service>;

/** Replaces subsystems until the end of the test. Only the methods that the test calls are needed. */
export function standIn(services: { [Name in SubsystemName]?: StandIn<Subsystems[Name]> | null }): void {
  const before = { ...SUBSYSTEMS };
  for (const [name, service] of Object.entries(services)) {
    Object.assign(SUBSYSTEMS, { [name]: service && (async () => ({ [name]: service })) });
  }
  onTestFinished(() => void Object.assign(SUBSYSTEMS, before));
}
