/*
 * Starts the notice after various stored versions and checks what is shown, what is cleared and
 * which version is remembered afterwards. The stored version is both the input and the proof that
 * a notice won't come again.
 */
import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_VERSION } from '../../config/release.ts';
import { RELEASES } from '../../config/releaseNotes.ts';
import { UpgradeNotice } from './UpgradeNotice.ts';
import { UserService } from './UserService.ts';

const KEY = 'last-app-version';

async function startAfter(version: string) {
  await phone.store.set(KEY, version);
  const upgrade = new UpgradeNotice();
  await upgrade.check();
  return upgrade;
}

test('the releases lead from one to the next, up to this one', () => {
  // `upgradeFrom` follows this chain from step to step, so a gap would silently drop the notes
  // after it.
  expect(RELEASES.slice(1).map(({ from }) => from)).toEqual(RELEASES.slice(0, -1).map(({ to }) => to));
  expect(RELEASES.at(-1)?.to).toBe(APP_VERSION);
});

test('the first start shows nothing, nor does the second', async () => {
  const upgrade = new UpgradeNotice();
  await upgrade.check();
  // The first call stored the current version, so this one finds it and ends.
  await upgrade.check();
  expect(upgrade.state.getState().notice).toBeNull();
  expect(await phone.store.get(KEY)).toBe(APP_VERSION);
});

// No release starts from '7.0.0-beta' or 'nightly', so their notice has an empty body. 'nightly'
// has no number and counts as the oldest major version that can be upgraded.
test.each([
  ['6.5.0-direct', RELEASES.slice(15)],
  ['6.0.0-direct', RELEASES],
  ['6.1.0-direct', RELEASES.slice(4)],
  ['7.0.0-beta', []],
  ['nightly', []],
])('after %s the notes of all later releases show once', async (version, releases) => {
  const clear = vi.spyOn(UserService, 'clearCaches').mockResolvedValue();
  const { state } = await startAfter(version);
  expect(state.getState().notice).toEqual({
    title: `Upgraded from v${version} to v${APP_VERSION}`,
    body: releases.map(({ notes = '' }) => notes).join(''),
    isMajor: false,
  });
  expect(clear).toHaveBeenCalledTimes(releases.filter(({ clearsCaches }) => clearsCaches).length);
  expect(await phone.store.get(KEY)).toBe(APP_VERSION);
  vi.restoreAllMocks();
});

test('a version that must be installed anew says so until the user goes on anyway', async () => {
  const upgrade = await startAfter('5.9.9');
  expect(upgrade.state.getState().notice?.isMajor).toBe(true);
  // The old version stays stored, so the next start would warn again.
  expect(await phone.store.get(KEY)).toBe('5.9.9');
  await upgrade.goOnAnyway();
  expect(upgrade.state.getState().notice).toBeNull();
  expect(await phone.store.get(KEY)).toBe(APP_VERSION);
});
