import { afterEach, describe, expect, it, vi } from 'vitest';
import { device } from '../../tests/support/testDevice.ts';
import type { ControlPageSide, PermissionsPageSide, TestCommand } from '../ports/pageSide.ts';
import { phone } from '../ports/phone.ts';

const { control, entries, fetch, permissions } = phone;
const nextTurn = () => new Promise(setImmediate);

it('keeps entries, in order, until the app listens', async () => {
  await control.shareText('one');
  await control.shareText('two');
  await control.openAssistant('Hi');
  const shared: unknown[] = [];
  const stop = entries.on('shared', (payload) => shared.push(payload));
  await nextTurn();
  await control.shareText('three');
  expect(shared).toEqual([{ text: 'one' }, { text: 'two' }, { text: 'three' }]);
  stop();
  await control.shareText('four');
  expect(shared).toHaveLength(3);
});

it('opens the page anew with selected text, given once', async () => {
  const restart = vi.fn();
  (phone.VeyraNativeUtils as unknown as { on(event: string, listener: () => void): void }).on('restart', restart);
  await control.selectText('word');
  expect(restart).toHaveBeenCalledOnce();
  expect(await phone.VeyraNativeUtils.getIntent()).toEqual({ action: 'processText', text: 'word' });
  expect(await phone.VeyraNativeUtils.getIntent()).toBeNull();
});

it('gives commands to each page: what waited once, what holds every time', async () => {
  await control.openRoute('AppsScreen');
  await control.biometrics('not_enrolled');
  const openPage = async () => {
    const commands: TestCommand[] = [];
    const stop = (control as unknown as ControlPageSide).on('command', (command) => commands.push(command));
    await nextTurn();
    stop();
    return commands.map(({ name }) => name);
  };
  expect(await openPage()).toEqual(['biometrics', 'openRoute']);
  expect(await openPage()).toEqual(['biometrics']);
});

describe('background fetch', () => {
  afterEach(() => vi.useRealTimers());

  it('comes soon, then every 15 minutes after the last that worked, however often the page is opened', async () => {
    vi.useFakeTimers();
    const tasks: string[] = [];
    const timeouts: string[] = [];
    const stop = [
      fetch.on('fetch', ({ taskId }) => tasks.push(taskId)),
      fetch.on('timeout', ({ taskId }) => timeouts.push(taskId)),
    ];
    const openPage = () => fetch.configure({ minimumMinutes: 1 });
    expect(await openPage()).toBe('available');
    vi.advanceTimersByTime(5000);
    expect(tasks).toHaveLength(1);
    await fetch.finish('another');
    // A chat was open: it comes when the app asks again.
    await fetch.finish(String(tasks[0]), false);
    vi.advanceTimersByTime(60 * 60_000);
    expect(tasks).toHaveLength(1);
    await openPage();
    vi.advanceTimersByTime(5000);
    await fetch.finish(String(tasks[1]));
    for (let visits = 0; visits < 3; visits++) {
      vi.advanceTimersByTime(4 * 60_000);
      device.page.detach();
      await openPage();
    }
    expect(tasks).toHaveLength(2);
    vi.advanceTimersByTime(3 * 60_000);
    expect(tasks).toHaveLength(3);
    vi.advanceTimersByTime(10 * 60_000);
    expect(timeouts).toEqual([tasks[2]]);
    device.page.detach();
    vi.advanceTimersByTime(60 * 60_000);
    expect(tasks).toHaveLength(3);

    const raised = control.backgroundFetch();
    await fetch.finish(String(tasks[3]));
    await raised;
    for (const step of stop) step();
    await control.backgroundFetch();
  });
});

describe('permissions', () => {
  const page = permissions as unknown as PermissionsPageSide;

  it('are refused without anybody to ask, and asked for with a page until they are granted', async () => {
    expect(await permissions.request('contacts')).toBe(false);
    const questions: unknown[] = [];
    const stop = page.on('ask', ({ name }) => {
      questions.push(name);
      void page.answer(name, name !== 'calendar');
    });
    const names = ['contacts', 'contacts', 'calendar', 'calendar', 'microphone', 'microphone'] as const;
    const answers: boolean[] = [];
    for (const name of names) answers.push(await permissions.request(name));
    expect(answers).toEqual([true, true, false, false, true, true]);
    // The browser is the one to know, so it is asked again.
    expect(questions).toEqual(['contacts', 'calendar', 'calendar', 'microphone', 'microphone']);
    stop();
    expect(await permissions.request('microphone')).toBe(true);
  });

  it('end a question when the page goes', async () => {
    const stop = page.on('ask', () => {});
    const answer = permissions.request('camera');
    device.page.detach();
    expect(await answer).toBe(false);
    stop();
  });

  it('follow the control port', async () => {
    await control.permission('camera', true);
    await control.permission('folder', false);
    expect(await permissions.request('camera')).toBe(true);
    expect(await phone.documents.requestFolder()).toMatchObject({ granted: false });
  });
});
