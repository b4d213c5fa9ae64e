/*
 * Launches the page through a fake launch queue and checks what reaches the entries. The assistant
 * opens without a question, a notice is ignored, and a shared text is raised only after the user
 * agrees.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { handleIncomingRequests } from './incomingRequests.ts';

const raise = vi.fn(async () => {});
const pressed = vi.fn(async () => {});
const show = vi.fn(async () => 0);
let launch: (start: { targetURL: string }) => void;

beforeEach(async () => {
  vi.clearAllMocks();
  vi.stubGlobal('launchQueue', { setConsumer: (consume: typeof launch) => (launch = consume) });
  // The first reading, 0, is the time of opening. Later ones say 10,000 ms, past the first 2,000
  // ms in which launches are ignored.
  vi.spyOn(performance, 'now').mockReturnValueOnce(0).mockReturnValue(10_000);
});

test("a launch of the installed app can be any page's link: a text counts only when the user wants it", async () => {
  await handleIncomingRequests({ raise } as never, { pressed } as never, { show } as never);
  const open = async (search: string) => {
    launch({ targetURL: `http://localhost:4747/${search}` });
    await new Promise((resolve) => setTimeout(resolve));
    // Empties the record, so that each `open` returns just its own calls.
    return raise.mock.calls.splice(0);
  };
  expect(await open('?entry=assistant')).toEqual([['assistant', {}]]);
  expect(await open('?notice=7')).toEqual([]);
  expect(show).not.toHaveBeenCalled();
  expect(await open('?shared-text=Hello')).toEqual([]);
  show.mockResolvedValueOnce(1);
  expect(await open('?shared-title=Tides&shared-text=Hello')).toEqual([['shared', { text: 'Tides\nHello' }]]);
  expect(show).toHaveBeenCalledTimes(2);
  expect(pressed).not.toHaveBeenCalled();
});
