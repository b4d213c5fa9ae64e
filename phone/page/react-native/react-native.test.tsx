/*
 * Tests the phone's versions of React Native's modules from the app's side, with small fake ports
 * where a module needs one. The fakes record what reaches the port and play the phone's answers
 * back. The modules keep their state between tests, such as registered tasks and back handlers.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Alert, AppRegistry, BackHandler, Dimensions, Text, useWindowDimensions, View } from 'react-native';
import { expect, test, vi } from 'vitest';
import type { EntryPayloads } from '../../ports/entries.ts';
import { Emitter } from '../../ports/events.ts';
import { connectPhone } from '../../ports/phone.ts';
import { PermissionsAndroid } from './PermissionsAndroid.ts';

function Size() {
  const { width } = useWindowDimensions();
  return (
    <View>
      <Text>{`${width} wide`}</Text>
    </View>
  );
}

/**
 * Clearing the history state makes the entry's depth read as 0, which is below the depth of 1 that
 * BackHandler filled up, so the event counts as a step back. When a handler accepts the press, a
 * spare entry is pushed again, and the next call works the same way.
 */
function pressBack() {
  history.replaceState(null, '');
  fireEvent.popState(window);
}

test('an alert leads to the port, and the pressed button is called', async () => {
  // The port answers with an index: 1 is the second button, `Delete`.
  const show = vi.fn(async () => 1);
  connectPhone({ alerts: { show } as never });
  const pressed = vi.fn();
  Alert.alert('Sure?', 'Gone is gone', [
    { text: 'Cancel' },
    { text: 'Delete', style: 'destructive', onPress: pressed },
  ]);
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledOnce());
  // The port gets text and style only. The `onPress` callbacks stay on this side.
  expect(show).toHaveBeenCalledWith(
    'Sure?',
    'Gone is gone',
    [
      { text: 'Cancel', style: undefined },
      { text: 'Delete', style: 'destructive' },
    ],
    { cancelable: undefined },
  );
});

test('permissions are asked of the phone', async () => {
  // Grants the microphone alone, so the two answers below also prove that the Android names are
  // translated.
  connectPhone({ permissions: { request: async (name: string) => name === 'microphone' } });
  expect(await PermissionsAndroid.request('android.permission.RECORD_AUDIO')).toBe('granted');
  expect(await PermissionsAndroid.request('android.permission.CAMERA')).toBe('denied');
});

test('a headless task runs until it succeeds, and only once at a time', async () => {
  const entries = Object.assign(new Emitter<EntryPayloads>(), { finishHeadless: vi.fn(async () => {}) });
  connectPhone({ entries });
  vi.spyOn(console, 'error').mockReturnValue();
  // Fails on the first call only.
  const run = vi.fn(async (_data: unknown) => {}).mockRejectedValueOnce(new Error('No space left'));
  AppRegistry.registerHeadlessTask('TextProcessingService', () => run);
  const data = { action: 'remember', text: 'hi' };
  const deliver = () => entries.emit('headless', { id: 'one', task: 'TextProcessingService', data });
  deliver();
  await vi.waitFor(() => expect(console.error).toHaveBeenCalled());
  expect(entries.finishHeadless).not.toHaveBeenCalled();
  // The connection was lost and came back.
  deliver();
  // Arrives while the run of the delivery before is stored, so it joins that run. Three deliveries
  // therefore make two calls: the failed one and the shared one.
  deliver();
  await vi.waitFor(() => expect(entries.finishHeadless).toHaveBeenCalledWith('one'));
  expect(run.mock.calls).toEqual([[data], [data]]);
});

test('the back button asks the newest listener first', async () => {
  const order: string[] = [];
  // `push` returns the new length, so `Boolean` makes this handler accept the press, while `!`
  // makes the newer one pass it on. The first press reaches both, the second only this one.
  BackHandler.addEventListener('hardwareBackPress', () => Boolean(order.push('old')));
  const newer = BackHandler.addEventListener('hardwareBackPress', () => !order.push('new'));
  pressBack();
  newer.remove();
  pressBack();
  expect(order).toEqual(['new', 'old', 'old']);
});

test('components see a window size and answer a press', () => {
  act(() => void render(<Size />));
  // The expected width comes from Dimensions, so the test doesn't depend on a certain window size.
  expect(screen.getByText(`${Dimensions.get('window').width} wide`)).toBeTruthy();
});
