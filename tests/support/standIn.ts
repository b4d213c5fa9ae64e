import { onTestFinished } from 'vitest';
import { SUBSYSTEMS, type SubsystemName, type Subsystems } from '../../app/services/subsystems.ts';

type StandIn<Service> = Service extends (...values: never[]) => unknown ? Service : Partial<Service>;

/** Until the end of the test these take the place of subsystems. Only what the test calls needs to be there. */
export function standIn(services: { [Name in SubsystemName]?: StandIn<Subsystems[Name]> | null }): void {
  const before = { ...SUBSYSTEMS };
  for (const [name, service] of Object.entries(services)) {
    Object.assign(SUBSYSTEMS, { [name]: service && (async () => ({ [name]: service })) });
  }
  onTestFinished(() => void Object.assign(SUBSYSTEMS, before));
}
