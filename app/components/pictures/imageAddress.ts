import { useEffect, useState } from 'react';
import { phone } from '../../../phone/ports/phone.ts';

const known = new Map<string, string>();

const addressOf = async (source: string, side: number | undefined) =>
  phone.files.url(side ? await phone.images.small(source, side) : source);

const isStored = (source: string) => /^(file:\/\/)?\/(documents|caches|temporary)\//.test(source);
const isAddress = (source: string) => /^(https?|data|blob):/.test(source);

/** A picture shipped with the app, or one with an address of its own. */
const fixedAddress = (source: string) =>
  isAddress(source) ? source : `/assets/${source.split('/').map(encodeURIComponent).join('/')}`;

/**
 * What the browser loads for a picture: an asset's name, a stored path (with or without "file://") or an address.
 * A stored picture shows at once under the address it had, and the phone is asked whether the file has changed.
 * With `side`, a large one is a copy whose shorter side is that long.
 */
export function useImageAddress(
  source: string | null | undefined,
  side?: number,
): { address?: string; missing: boolean } {
  const [answer, setAnswer] = useState<{ source: string; address?: string }>();
  const stored = source ? isStored(source) : false;
  const key = `${side ?? ''}${source}`;

  useEffect(() => {
    if (!source || !stored) return;
    let current = true;
    addressOf(source, side).then(
      (address) => {
        known.set(key, address);
        if (current) setAnswer({ source, address });
      },
      () => {
        known.delete(key);
        if (current) setAnswer({ source });
      },
    );
    return () => {
      current = false;
    };
  }, [source, side, key, stored]);

  if (!source) return { missing: true };
  if (!stored) return { address: fixedAddress(source), missing: false };
  if (answer?.source === source) return { address: answer.address, missing: !answer.address };
  return { address: known.get(key), missing: false };
}
