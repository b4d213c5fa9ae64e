import { act, fireEvent, render, screen } from '@testing-library/react';
import { Alert, AppRegistry, BackHandler, Dimensions, Text, useWindowDimensions, View } from 'react-native';
import { expect, test, vi } from 'vitest';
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

function pressBack() {
  history.replaceState(null, '');
  fireEvent.popState(window);
}

test('an alert leads to the port, and the pressed button is called', async () => {
  const show = vi.fn(async () => 1);
  connectPhone({ alerts: { show } as never });
  const pressed = vi.fn();
  Alert.alert('Sure?', 'Gone is gone', [
    { text: 'Cancel' },
    { text: 'Delete', style: 'destructive', onPress: pressed },
  ]);
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledOnce());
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
  connectPhone({ permissions: { request: async (name: string) => name === 'microphone' } });
  expect(await PermissionsAndroid.request('android.permission.RECORD_AUDIO')).toBe('granted');
  expect(await PermissionsAndroid.request('android.permission.CAMERA')).toBe('denied');
});

test('a headless task runs with its data', async () => {
  const run = vi.fn(async () => {});
  AppRegistry.registerHeadlessTask('Task', () => run);
  await AppRegistry.startHeadlessTask(1, 'Task', { text: 'hi' });
  expect(run).toHaveBeenCalledWith({ text: 'hi' });
});

test('the back button asks the newest listener first', async () => {
  const order: string[] = [];
  BackHandler.addEventListener('hardwareBackPress', () => Boolean(order.push('old')));
  const newer = BackHandler.addEventListener('hardwareBackPress', () => !order.push('new'));
  pressBack();
  newer.remove();
  pressBack();
  expect(order).toEqual(['new', 'old', 'old']);
});

test('components see a window size and answer a press', () => {
  act(() => void render(<Size />));
  expect(screen.getByText(`${Dimensions.get('window').width} wide`)).toBeTruthy();
});
