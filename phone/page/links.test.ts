/*
 * Checks which addresses `open` refuses and what the error names, and that a blocked window is
 * offered to the user.
 */
import { expect, test, vi } from 'vitest';
import { createLinks } from './links.ts';

const show = vi.fn(async () => 1);
const links = createLinks({ show } as never);

test.each(['javascript:alert(1)', 'file:///etc/passwd', 'veyra://chat', 'data:text/html,x'])(
  '%s is refused by name',
  async (address) => {
    const opened = vi.spyOn(window, 'open');
    await expect(links.open(address)).rejects.toThrow(new URL(address).protocol);
    expect(opened).not.toHaveBeenCalled();
  },
);

test('a link to this page itself opens no second one', async () => {
  const opened = vi.spyOn(window, 'open');
  // Host and port decide together, so each name is tried with this page's own port.
  for (const host of ['localhost', '127.0.0.1', '[::1]']) {
    await expect(links.open(`http://${host}:${location.port}/?shared-text=Hello`)).rejects.toThrow('Veyra itself');
  }
  expect(opened).not.toHaveBeenCalled();
});

test('what the browser blocks is offered to the user', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  await links.open('https://example.org/a');
  expect(show).toHaveBeenCalledOnce();
  // The first try is blocked; the second follows because `show` answers 1, the index of "Open".
  expect(opened).toHaveBeenCalledTimes(2);
});
