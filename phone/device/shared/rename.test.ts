import { expect, it, vi } from 'vitest';

it('waits for a virus scanner on Windows, and for nobody elsewhere', async () => {
  const locked = Object.assign(new Error('busy'), { code: 'EBUSY' });
  const once = vi.fn<() => Promise<void>>().mockRejectedValueOnce(locked).mockRejectedValueOnce(locked);
  vi.resetModules();
  vi.doMock('node:fs/promises', () => ({ rename: once }));
  const { rename } = await import('./rename.ts');
  vi.spyOn(process, 'platform', 'get').mockReturnValueOnce('linux').mockReturnValue('win32');
  await expect(rename('a', 'b')).rejects.toThrow('busy');
  await rename('a', 'b');
  expect(once).toHaveBeenCalledTimes(3);
  vi.restoreAllMocks();
});
