import { expect, test, vi } from 'vitest';
import { phone } from '../../../../../phone/ports/phone.ts';
import { runTool } from '../../../../../tests/support/runTool.ts';

test.each(['spotify-search', 'google-place-search', 'weather-forecast'])(
  '%s says that there is no server',
  async (id) => {
    const request = vi.spyOn(phone.permissions, 'request');
    await expect(runTool(id, { query: 'x' })).rejects.toThrow('needs the server of Veyra Cloud');
    expect(request).not.toHaveBeenCalled();
  },
);
