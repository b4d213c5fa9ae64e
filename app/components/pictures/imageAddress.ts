import { useEffect, useState } from 'react';
import { phone } from '../../../phone/ports/phone.ts';

const known = new Map<string, string>();

const addressOf = async (source: string, side: number | undefined) =>
  phone.files.url(side ? await phone.images.small(source, side) : source);

const isStored = (source: string) => /^(file:\/\/)?\/(documents|caches|temporary)\//.test(source);
const isAddress = (source: string) => /^(https?|data|blob):/.test(source);

/** For built-in pictures, and for addresses. */
const fixedAddress = (source: string) =>
  isAddress(source) ? source : `/assets/${source.split('/').map(encodeURIComponent).join('/')}`;

/**
 * The address of a picture for the browser. `source` is the name of an asset, a stored path (with or without "file://")
 * or an address. For stored pictures the last known address is used first, until the device has checked the file. With
 * `side`, large pictures are replaced by a copy whose shorter side has this length.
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
