import { phone } from '../../../phone/ports/phone.ts';

/** In decimal gigabytes, not rounded. */
export async function getTotalMemoryGB(): Promise<number> {
  return (await phone.system.info()).memoryBytes / 1e9;
}
