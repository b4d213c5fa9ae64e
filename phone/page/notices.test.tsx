/*
 * Runs the notices against a fake device and reads the result from the screen. `events` plays the
 * device: `show` brings a notice, and `dismissed` answers with `hide`. The sound is mocked too,
 * with `ring` returning the `stop` that ends it, so that the tests can count both.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { Emitter } from '../ports/events.ts';
import type { Files } from '../ports/files.ts';
import type { Notices, ShownNotice } from '../ports/notices.ts';
import type { NoticesPageSide } from '../ports/pageSide.ts';
import { connection } from './connection.ts';
import { createNotices } from './notices.tsx';

/**
 * Vitest moves `vi.mock` to the top of the file, so what its factory uses has to be hoisted as
 * well.
 */
const stop = vi.hoisted(() => vi.fn());
const ring = vi.hoisted(() => vi.fn(() => stop));
vi.mock('./sound/ring.ts', () => ({ ring }));

test('an alarm rings and stays until it is answered; a missed one only says when it was', async () => {
  // At 9:30 the alarm for 7:00 is two and a half hours late, which makes it a missed one.
  vi.useFakeTimers({ shouldAdvanceTime: true, now: new Date(2027, 0, 1, 9, 30) });
  vi.spyOn(connection, 'ready').mockResolvedValue();
  const events = new Emitter<{ show: { notice: ShownNotice; silent: boolean }; hide: { id: string } }>();
  const dismissed = vi.fn(async (id: string) => events.emit('hide', { id }));
  const seen = vi.fn(async () => {});
  const on = events.on.bind(events);
  const device = { on, seen, dismissed } as unknown as Notices & NoticesPageSide;
  await createNotices(device, {} as Files).setLocked(false);
  const show = (id: string, more: object) =>
    events.emit('show', { notice: { id, title: id, channelId: 'events', ...more }, silent: false });
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  show('Missed', { category: 'alarm', time: new Date(2027, 0, 1, 7).getTime() });
  await wait(100);
  expect(screen.getByRole('alert').textContent).toMatch(/Missed7:00\sAM/);
  expect(ring).not.toHaveBeenCalled();
  show('Tea', { category: 'alarm', time: Date.now() });
  // Four ordinary notices must not push the alarm out. After a minute they are gone, and the two
  // alerts left are "Missed" and "Tea".
  for (const id of ['a', 'b', 'c', 'd']) show(id, {});
  await wait(60_000);
  expect(ring).toHaveBeenCalledOnce();
  expect(screen.getAllByRole('alert')).toHaveLength(2);
  expect(screen.queryByRole('status')).toBeNull();
  // A minute on the screen doesn't make an unanswered alarm a seen one.
  expect(seen).not.toHaveBeenCalledWith('Tea');

  expect(stop).not.toHaveBeenCalled();
  fireEvent.click(screen.getAllByRole('button', { name: 'Stop' })[0] as HTMLElement);
  await wait(100);
  expect(dismissed).toHaveBeenCalledWith('Tea');
  expect(stop).toHaveBeenCalledOnce();
  expect(screen.getAllByRole('alert')).toHaveLength(1);

  // The device doesn't answer any more.
  vi.spyOn(connection, 'ready').mockReturnValue(new Promise(() => {}));
  show('Eggs', { category: 'alarm', time: Date.now() });
  await wait(100);
  fireEvent.click(screen.getAllByRole('button', { name: 'Stop' })[0] as HTMLElement);
  // Checked right after the click, without a wait: the sound has to end although the connection
  // never becomes ready.
  expect(stop).toHaveBeenCalledTimes(2);

  // A dialog keeps the focus.
  const below = vi.fn();
  // Stands for whatever else on the page listens to keys.
  addEventListener('keydown', below, { capture: true });
  show('Rice', { category: 'alarm', time: Date.now() });
  await wait(100);
  fireEvent.keyDown(document.body, { key: 'Escape' });
  // The third stop is that of "Rice", after "Tea" and "Eggs". The alarm keeps this Escape to
  // itself, so `below` hears nothing.
  expect([stop.mock.calls.length, below.mock.calls.length]).toEqual([3, 0]);
  // With no alarm ringing any more, the same key gets through.
  fireEvent.keyDown(document.body, { key: 'Escape' });
  expect(below).toHaveBeenCalledOnce();
  // Answers the alert that is left, because the next test expects to find just its own.
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }));
});

test('an alarm that was stopped on the lock says what it was for after unlocking, without ringing again', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.spyOn(connection, 'ready').mockResolvedValue();
  // The mock is shared by both tests, and the rings of the first would spoil the count below.
  ring.mockClear();
  const events = new Emitter<{ show: { notice: ShownNotice; silent: boolean }; hide: { id: string } }>();
  const dismissed = vi.fn(async (id: string) => events.emit('hide', { id }));
  const device = { on: events.on.bind(events), dismissed } as unknown as Notices & NoticesPageSide;
  const notices = createNotices(device, {} as Files);
  const wait = () => act(() => vi.advanceTimersByTimeAsync(100));
  await notices.setLocked(true);
  const notice = { id: 'pills', title: 'Take the pills', channelId: 'alarms', category: 'alarm', time: Date.now() };
  events.emit('show', { notice, silent: false });
  await wait();
  // While locked, the alert must not reveal the notice's title.
  expect(screen.getByRole('alert').textContent).not.toContain('pills');
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }));
  await wait();
  expect(screen.queryByRole('alert')).toBeNull();

  await notices.setLocked(false);
  await wait();
  expect(screen.getByRole('alert').textContent).toContain('Take the pills');
  // Still the one call from the lock: the alert that comes back after unlocking is silent.
  expect(ring).toHaveBeenCalledOnce();
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }));
  await wait();
  expect(screen.queryByRole('alert')).toBeNull();
});
